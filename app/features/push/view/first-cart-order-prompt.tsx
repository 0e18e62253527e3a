/*
 * Connects the prompt's state object to React and draws it. Surroundings flow in through
 * `surround`, the shopper's taps call `enable`, `openSettings` or `dismiss`, and the listened
 * values decide what is drawn. Before an answer the card offers to enable the notices; afterwards
 * it offers the settings if permission is missing, or else just the button that closes it.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { CartPromptNavigation } from './cart-prompt-navigation.ts';
import styles from './first-cart-order-prompt.module.css';
import { FirstCartOrderPromptState } from './first-cart-order-prompt-state.ts';
import { useOpenKeyboard } from './open-keyboard.tsx';

/** Offers order notices to who has filled a first cart: a card over the store, shown once. */
export function FirstCartOrderPrompt({
  navigation,
  allowed,
}: {
  navigation: CartPromptNavigation;
  /** The shopper is in the store and nothing lies over it. */
  allowed: boolean;
}) {
  const hub = useAppState();
  const { toasts } = useViewContext();
  // Made once per mounted card: a `hub`, `navigation` or `toasts` that changes later does not
  // reach it.
  const [state] = useState(() => new FirstCartOrderPromptState(hub, navigation, toasts));
  const isInFront = usePlace(
    ({ mayAnimate, applicationState }) => mayAnimate && applicationState === 'resumed',
  );
  // The keyboard hook has to stay on the left of `&&`. On the right it would be skipped whenever
  // `isInFront` is false, and React needs the same hooks in every render.
  const inSight = !useOpenKeyboard() && isInFront;
  useLayoutEffect(() => state.surround({ allowed, inSight }), [state, allowed, inSight]);
  // Runs after the layout effect above, so on mount the state knows its surroundings before it is
  // attached.
  useEffect(() => state.attach(), [state]);
  const { isOpen, asked, busy, needsPermission, text } = useListenable(state, (card) => ({
    isOpen: card.isOpen,
    asked: card.asked,
    busy: card.busy,
    needsPermission: card.needsPermission,
    text: card.text,
  }));
  // Stands below the hooks, which have to run for a closed card as well; the state stays attached
  // and can open later.
  if (!isOpen) return null;
  return (
    <section className={styles.card} aria-labelledby="first-cart-prompt">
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
        <Button variant="text" decisive onClick={() => state.dismiss()}>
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
    </section>
  );
}
