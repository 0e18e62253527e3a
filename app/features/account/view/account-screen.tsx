import { useAppState } from '../../../app-state/hub-scope.tsx';
import { objectMap, textForm } from '../../../base/json.ts';
import { StoreCollectionHeader } from '../../../design/collection.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './account-screen.module.css';

/** The account tab: who is signed in. Signing in, orders and the rest: @notAvailable */
export function AccountScreen() {
  const { hasAccount, profile } = useListenable(useAppState().auth, ({ hasAccount, profile }) => ({
    hasAccount,
    profile,
  }));
  const phone = textForm(objectMap(profile.billing).phone);
  return (
    <div className={styles.page}>
      <StoreCollectionHeader title="حساب من" />
      {hasAccount ? (
        <Card className={styles.member}>
          <ListTile
            leading="person"
            title={textForm(profile.display_name) || 'حساب کاربری'}
            subtitle={phone && <bdi dir="ltr">{persianPhoneDisplay(phone)}</bdi>}
          />
        </Card>
      ) : (
        <ZvEmpty
          icon="person"
          title="وارد حساب نشده‌اید"
          message="ورود به حساب هنوز فعال نیست. سبد خرید شما روی همین دستگاه می‌ماند."
        />
      )}
    </div>
  );
}
