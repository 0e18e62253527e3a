/*
 * Shows how the check in one market stands, with a button to ask and, once the market has
 * downloaded a version, one to install it. The controller holds the state; the panel passes it the
 * enabled flag, the route and the foreground state through effects and draws again when it
 * notifies. The status sentence comes from `marketUpdateText`.
 */
import { useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { InstallerMarket } from '../distribution-policy.ts';
import { MarketUpdateController } from '../market-update-controller.ts';
import { marketNames, marketUpdateText } from './market-update-text.ts';
import styles from './store-market-update-panel.module.css';

interface PanelProps {
  readonly market: InstallerMarket;
  readonly enabled: boolean;
}

/** Lets the shopper ask the market that the application comes from for a newer version. */
export function StoreMarketUpdatePanel(props: PanelProps) {
  // The key makes another market mount a new panel. Without it the controller in `useState` would
  // stay with the first market.
  return <Panel key={props.market} {...props} />;
}

function Panel({ market, enabled }: PanelProps) {
  const { channels } = useAppState().platform;
  const place = usePlace();
  const { isCurrent } = place;
  const isInForeground = place.applicationState === 'resumed';
  // The initializer runs once per mount, so later values of `enabled` reach the controller only
  // through the effect below.
  const [controller] = useState(
    () =>
      new MarketUpdateController({
        channels,
        market,
        enabled,
        // Reads `place` at the time of the call, not the two constants above, which hold the
        // values of one drawing.
        isActive: () => place.isCurrent && place.applicationState === 'resumed',
      }),
  );
  // The controller changes its own fields, which React does not see; this subscription causes the
  // redraw.
  useListenable(controller);
  useEffect(() => controller.setEnabled(enabled), [controller, enabled]);
  useEffect(() => controller.setRouteCurrent(isCurrent), [controller, isCurrent]);
  useEffect(() => controller.setForeground(isInForeground), [controller, isInForeground]);
  // Apart from the other effects, so that the controller is disposed of when the panel goes and
  // not whenever a flag changes.
  useEffect(() => () => controller.dispose(), [controller]);
  const name = marketNames[market];
  // `installing` keeps the install button in place while the request runs, whatever the result
  // says then. Only bazaar's 'current' is marked as good; the same state from myket is not.
  const { busy, installing, result } = controller;
  return (
    <section className={styles.panel} dir="rtl" data-key="store-market-update-panel">
      <div className={styles.head}>
        <Icon name="system_update_alt" />
        <h2 className={styles.title}>به‌روزرسانی از {name}</h2>
      </div>
      <p
        className={styles.status}
        data-good={(market === 'bazaar' && result?.state === 'current') || undefined}
        aria-live="polite"
        data-key="store-market-update-status"
      >
        {marketUpdateText(controller, enabled)}
      </p>
      <Button
        wide
        icon={busy ? <ZvSpinner size={18} /> : 'refresh'}
        busy={busy}
        disabled={!controller.canCheck}
        data-key="store-market-update-check"
        onClick={() => void controller.check()}
      >
        بررسی به‌روزرسانی در {name}
      </Button>
      {(installing || result?.state === 'downloaded') && (
        <Button
          wide
          variant="outlined"
          icon="mobile_arrow_down"
          busy={installing}
          disabled={!controller.canInstall}
          data-key="store-market-update-install"
          onClick={() => void controller.install()}
        >
          آغاز نصب از بازار
        </Button>
      )}
    </section>
  );
}
