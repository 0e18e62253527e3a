import { useEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { CartPromptNavigation } from './cart-prompt-navigation.ts';
import styles from './first-cart-order-prompt.module.css';
import { FirstCartOrderPromptState } from './first-cart-order-prompt-state.ts';
import { offerPlace } from './offer-place.ts';

/** Offers order notices to who has filled a first cart: a card below its lines, shown once. */
export function FirstCartOrderPrompt({
  navigation,
  allowed,
}: {
  navigation: CartPromptNavigation;
  /** The shopper is in the store and nothing lies over it. */
  allowed: boolean;
}) {
  const hub = useAppState();
  const [state] = useState(() => new FirstCartOrderPromptState(hub, navigation));
  const place = useListenable(offerPlace, ({ value }) => value);
  const isInFront = usePlace(
    ({ mayAnimate, applicationState }) => mayAnimate && applicationState === 'resumed',
  );
  const inSight = place !== undefined && isInFront;
  useLayoutEffect(() => state.surround({ allowed, inSight }), [state, allowed, inSight]);
  useEffect(() => state.attach(), [state]);
  const { isOpen, asked, busy, needsPermission, text } = useListenable(state, (card) => ({
    isOpen: card.isOpen,
    asked: card.asked,
    busy: card.busy,
    needsPermission: card.needsPermission,
    text: card.text,
  }));
  if (!isOpen || !place) return null;
  const dismiss = () => {
    // The lines stay where they are, also at the end of a long list, unless too little of them is in sight.
    place.style.minBlockSize = `min(${place.offsetHeight}px, 100cqb - 10em)`;
    state.dismiss();
  };
  return createPortal(
    <section className={styles.card} data-part="offer" aria-labelledby="first-cart-prompt">
      <div className={styles.head}>
        <span className={styles.icon}>
          <Icon name="notifications" />
        </span>
        <h2 id="first-cart-prompt" className={styles.title}>
          از وضعیت سفارشتان باخبر شوید
        </h2>
      </div>
      <p className={styles.text} aria-live="polite">
        {text}
      </p>
      <div className={styles.actions}>
        <Button variant="text" onClick={dismiss}>
          {asked ? 'بستن' : 'فعلاً نه'}
        </Button>
        {needsPermission ? (
          <Button variant="tonal" icon="settings" busy={busy} onClick={() => void state.openSettings()}>
            تنظیمات اعلان‌ها
          </Button>
        ) : (
          !asked && (
            <Button
              variant="tonal"
              icon="notifications"
              busy={busy}
              decisive
              onClick={() => void state.enable()}
            >
              فعال‌کردن اعلان‌ها
            </Button>
          )
        )}
      </div>
    </section>,
    place,
  );
}
