/*
 * Wraps a line of the cart so that a swipe can uncover or trigger its removal. One LineSwipe per
 * mounted row is fed by the gesture, gets the elements through refs, and receives the current
 * props after every render. React draws the button only while the row is aside, and keeps the last
 * content while the row leaves.
 */
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { usePress } from '../../../toolkit/gestures/use-press.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './cart-line-swipe.module.css';
import { LineSwipe, type LineSwipeParts } from './line-swipe.ts';

export interface CartLineSwipeProps extends LineSwipeParts {
  /** Below the row, and part of it. */
  readonly gap: number;
  readonly children: ReactNode;
}

/** Swipe to remove a line of the cart: a little uncovers the button, far removes it at once. */
export function CartLineSwipe({ gap, children, ...parts }: CartLineSwipeProps) {
  const { productId, openRow, onRemove, exit } = parts;
  // Made once, with the parts of the first render; later ones reach it through `update`.
  const [swipe] = useState(() => new LineSwipe(parts));
  const letters = useScaledText(13);
  const isEnabled = onRemove !== undefined && exit === undefined;
  // `isEnabled` stands last so that the hook runs on every render.
  const isOpen = useListenable(openRow, ({ value }) => value === productId) && isEnabled;
  const isAside = useListenable(swipe, (row) => row.isAside);
  const press = usePress({ swipe: isEnabled }, swipe.follow);
  // Kept stable, since React detaches and attaches again whenever a ref callback changes.
  const attach = useCallback(
    (row: HTMLDivElement) => {
      const detach = [swipe.attachRow(row), press(row)];
      return () => {
        for (const leave of detach) leave?.();
      };
    },
    [swipe, press],
  );
  // A line that leaves shows what it showed last.
  const shown = useRef({ productId, children });
  // The id is compared too, lest a row reused for another product show the former one's content.
  const isLeft = exit !== undefined && shown.current.productId === productId;
  // Without a dependency list this runs after every render, before the browser paints.
  useLayoutEffect(() => {
    if (!isLeft) shown.current = { productId, children };
    swipe.update(parts, letters);
  });

  return (
    <div
      ref={attach}
      className={styles.row}
      style={{ paddingBlockEnd: gap }}
      inert={exit !== undefined}
      data-leaving={exit !== undefined || undefined}
      data-open={isOpen || undefined}
    >
      <div className={styles.content}>
        {isAside && (
          <div className={styles.behind}>
            <button
              ref={swipe.attachAction}
              type="button"
              className={styles.action}
              data-key={`cart-swipe-remove-${productId}`}
              onClick={swipe.act}
            >
              <Icon name="delete" />
              حذف از سبد
            </button>
          </div>
        )}
        <div ref={swipe.attachCard} className={styles.card}>
          {isLeft ? shown.current.children : children}
        </div>
      </div>
    </div>
  );
}
