/*
 * Draws a card with the installed, the latest and the lowest supported version, a sentence on how
 * they stand and a button that checks again. The figures are read from the controller at each
 * render, and listening to it brings the next render when they change. The button runs its own
 * task beside that.
 */
import type { ReactNode } from 'react';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useTask } from '../../../toolkit/use-task.tsx';
import type { ClientSupportController } from '../client-support/client-support-controller.ts';
import { clientSupportText } from '../client-support/client-support-text.ts';
import styles from './client-support-panel.module.css';

/** Which version is installed, which there are, and whether the shop still serves this one. */
export function ClientSupportPanel({
  controller,
  onRetry = () => controller.refresh(),
}: {
  controller: ClientSupportController;
  /**
   * Left out, a press refreshes the controller; a handler that is given takes the place of that
   * call.
   */
  onRetry?: () => Promise<void>;
}) {
  useListenable(controller);
  const { installed, projection, loading } = controller;
  // `retrying` covers a press of this button, `loading` is the controller's own. Either keeps the
  // button busy, but only the first changes its icon and words.
  const [retrying, retry] = useTask(() => onRetry());
  // With name 1.4 and code 140 the row reads "1.4 (140)", without a name "140". Before the version
  // is known both are undefined, and so is the child.
  const { versionName, versionCode } = installed ?? {};
  return (
    <Card className={styles.panel}>
      <h2 className={styles.title}>نسخهٔ برنامه</h2>
      <dl className={styles.versions}>
        <Version label="نسخهٔ نصب‌شده">
          {versionName === undefined ? versionCode : `${versionName} (${versionCode})`}
        </Version>
        <Version label="آخرین نسخه">{projection?.latestVersionCode}</Version>
        <Version label="حداقل نسخهٔ پشتیبانی‌شده">{projection?.minimumSupportedVersionCode}</Version>
      </dl>
      <p className={styles.status} aria-live="polite">
        {clientSupportText(controller)}
      </p>
      <Button
        variant="text"
        className={styles.again}
        icon={retrying ? <ZvSpinner size={18} /> : 'refresh'}
        busy={retrying || loading}
        onClick={retry}
      >
        {retrying ? 'در حال بررسی…' : 'بررسی دوباره'}
      </Button>
    </Card>
  );
}

/**
 * Undefined alone counts as unknown; a 0 would be shown.
 */
function Version({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className={styles.version}>
      <dt>{label}</dt>
      <dd>{children === undefined ? 'مشخص نیست' : <bdi dir="ltr">{children}</bdi>}</dd>
    </div>
  );
}
