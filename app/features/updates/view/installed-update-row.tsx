import { useAppState } from '../../../app-state/hub-scope.tsx';
import { persianDigits } from '../../../base/digits.ts';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';

/** Tells which version of the application is installed. */
export function InstalledUpdateRow(_: { inDrawer: boolean }) {
  const installed = useListenable(useAppState().clientSupport, (support) => support.installed);
  return (
    <ListTile
      title="نسخهٔ نصب‌شده"
      leading="system_update_alt"
      subtitle={
        installed ? (
          <>
            {installed.versionName && <bdi dir="ltr">{installed.versionName}</bdi>} ساخت{' '}
            {persianDigits(String(installed.versionCode))}
          </>
        ) : (
          'اطلاعات نصب در دسترس نیست'
        )
      }
    />
  );
}
