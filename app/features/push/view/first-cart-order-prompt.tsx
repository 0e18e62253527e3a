import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import type { CartPromptNavigation } from './cart-prompt-navigation.ts';
import styles from './first-cart-order-prompt.module.css';
import { FirstCartOrderPromptState } from './first-cart-order-prompt-state.ts';
import { useOpenKeyboard } from './open-keyboard.tsx';

const gap = 12;
/** A page with less height than this keeps it: what leads on from its foot would be lost. */
const leastPage = 420;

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
  const [state] = useState(() => new FirstCartOrderPromptState(hub, navigation));
  const inFront = usePlace(({ applicationState }) => applicationState === 'resumed');
  const isUncovered = usePlace(({ mayAnimate }) => mayAnimate);
  const hasKeyboard = useOpenKeyboard();
  const inSight = isUncovered && !hasKeyboard;
  useLayoutEffect(() => state.surround({ allowed, inSight, inFront }), [state, allowed, inSight, inFront]);
  useEffect(() => state.attach(), [state]);
  const { isOpen, asked, busy, needsPermission, text } = useListenable(state, (card) => ({
    isOpen: card.isOpen,
    asked: card.asked,
    busy: card.busy,
    needsPermission: card.needsPermission,
    text: card.text,
  }));
  const card = useRef<HTMLElement>(null);
  const { toasts } = useViewContext();
  useLayoutEffect(() => {
    if (!isOpen || !card.current) return undefined;
    toasts?.leaveHead();
    return makeRoom(card.current);
  }, [toasts, isOpen]);
  if (!isOpen) return null;
  return (
    <section ref={card} className={styles.card} data-part="offer" aria-labelledby="first-cart-prompt">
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
        <Button variant="text" onClick={() => state.dismiss()}>
          {asked ? 'بستن' : 'فعلاً نه'}
        </Button>
        {needsPermission ? (
          <Button icon="settings" busy={busy} onClick={() => void state.openSettings()}>
            تنظیمات اعلان‌ها
          </Button>
        ) : (
          !asked && (
            <Button icon="notifications" busy={busy} onClick={() => void state.enable()}>
              فعال‌کردن اعلان‌ها
            </Button>
          )
        )}
      </div>
    </section>
  );
}

/** The pages below begin under the card: all that stands on them stays in reach. */
function makeRoom(card: HTMLElement): () => void {
  const { style } = document.documentElement;
  const stop = watchSize(card, () => {
    const room = card.offsetHeight + gap;
    style.setProperty('--covered', `${innerHeight - room < leastPage ? 0 : room}px`);
  });
  return () => {
    stop();
    style.removeProperty('--covered');
  };
}
