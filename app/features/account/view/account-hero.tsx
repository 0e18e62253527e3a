/*
 * Holds the two cards for a visitor who has no account open: one invites to sign in, the other
 * only to look around. Neither keeps state or decides when it is shown; the caller chooses and
 * passes in what a press does.
 */
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './account-hero.module.css';

/** Invitation for a guest to sign in. */
export function AccountHero({ onLogin }: { onLogin: () => void }) {
  return (
    <section className={styles.hero}>
      <div className={styles.signs}>
        <div className={styles.logo}>
          <ZvLogo width={42} mark />
        </div>
        <Icon name="star_shine" size={28} />
      </div>
      <h2>حساب کاربری</h2>
      <p>به حساب زلورا بروید و خریدهایتان را راحت‌تر دنبال کنید.</p>
      <Button icon="person" wide onClick={onLogin}>
        ورود به حساب کاربری
      </Button>
    </section>
  );
}

/** Empty state of the account tab where only public browsing is allowed. */
export function PublicOnly({ onBrowse }: { onBrowse: () => void }) {
  // Offers no sign-in at all, because the message says that it is not active here. The single
  // action leads to browsing.
  return (
    <Card>
      <ZvEmpty
        icon="storefront"
        title="به فروشگاه خوش آمدید"
        message="فعلاً فروشگاه را مرور کنید؛ ورود و خرید در این محیط هنوز فعال نیست."
        actionLabel="دیدن محصولات"
        onAction={onBrowse}
      />
    </Card>
  );
}
