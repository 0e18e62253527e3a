/*
 * Lists the shop's exchange rates, a card for each currency with its price in Toman. The state
 * starts from the currency data that the hub already holds and reads anew through the repository,
 * so there may be rates to show before an answer comes. The screen and `Rates` listen to the same
 * state, the one for its loading marks, the other for the rates, their liveness and the error. The
 * refresh button and a change to a managed value both go through `signal`, the refreshing of the
 * list page through `load`.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { CurrencyFlag } from '../../../design/currency-flag.tsx';
import { ZvListPage } from '../../../design/list-page.tsx';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { moneyText } from '../../../domain/currency.ts';
import type { StoreRate } from '../../../domain/store-rates.ts';
import { onResume } from '../../../platform/follow-state.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { ManagedStoreValue } from '../../administration/view/managed-store-value.tsx';
import { StoreRatesState } from '../store-rates-state.ts';
import styles from './store-rates-screen.module.css';

/** The exchange rates on which the shop's Toman prices stand. */
export function StoreRatesScreen() {
  const hub = useAppState();
  // The first callback builds the state, the second sets it going: one `signal` at once, then a
  // `renew` at each resume of the device. What `onResume` returns is passed on to `usePageData`.
  const state = usePageData(
    () =>
      new StoreRatesState({
        known: hub.bootstrap.currency,
        read: () => hub.repository.storeRates(),
      }),
    (state) => {
      state.signal();
      return onResume(hub.platform.device, () => void state.renew());
    },
    ['catalog'],
  );
  const { loading } = useListenable(state);
  return (
    <ZvListPage
      title="نرخ ارز فروشگاه"
      actions={<IconButton icon="refresh" label="تازه‌سازی" busy={loading} onClick={state.signal} />}
      loading={loading && 'در حال دریافت نرخ جاری'}
      onRefresh={() => state.load()}
      maxWidth={620}
    >
      <Rates state={state} />
    </ZvListPage>
  );
}

function Rates({ state }: { state: StoreRatesState }) {
  const { auth } = useAppState();
  // Held rates that are not live get a note above the cards, and the error appears only when
  // loading has ended without any rates. While the first loading runs the notice is empty, yet its
  // element stays, since screen readers announce a change inside a status region more reliably
  // than a region that has just appeared.
  const { rates, loading, isLive, error } = useListenable(state);
  return (
    <div className={styles.rates}>
      <h2 className={styles.title}>مبنای محاسبهٔ قیمت هر واحد به تومان</h2>
      <div className={styles.notice} role="status">
        {!isLive && rates && <p>آخرین اطلاعات ذخیره‌شده، در انتظار دریافت نرخ جاری</p>}
        {!loading && !rates && <p>{error}</p>}
      </div>
      {rates?.rates.map((rate) => (
        <ManagedStoreValue key={rate.code} auth={auth} code={rate.code} onChanged={state.signal}>
          <RateCard rate={rate} />
        </ManagedStoreValue>
      ))}
    </div>
  );
}

/**
 * The code and the date stand in `bdi` elements, so that the right-to-left line around them can't
 * reorder their parts. Only an explicit `stale` of true brings the mark; a missing one counts as
 * fresh.
 */
function RateCard({ rate }: { rate: StoreRate }) {
  return (
    <Card className={styles.rate}>
      <div className={styles.currency}>
        <CurrencyFlag code={rate.code} />
        <span className={styles.name}>{rate.label}</span>
        <bdi dir="ltr" className={styles.code}>
          {rate.code}
        </bdi>
      </div>
      <ZvMoneyText text={moneyText(rate.priceToman, 'IRT')} currency="IRT" className={styles.price ?? ''} />
      <div className={styles.day}>
        <span>تاریخ مبنا</span>
        <bdi dir="ltr">{rate.displayDate}</bdi>
        {rate.stale === true && <span className={styles.stale}>نیازمند بازبینی</span>}
      </div>
    </Card>
  );
}
