import { type ReactNode, useState } from 'react';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { raisedSurface } from '../../../design/layout.tsx';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectMenuButton } from '../../../design/objects/object-menu-button.tsx';
import type { Product } from '../../../domain/product.ts';
import { objectArea } from '../../../toolkit/gestures/object-press.ts';
import styles from './tile-surface.module.css';

/** Surface of a tile: touched anywhere but on a control it opens; a mouse over it finds the menu's button. */
export function useTileSurface({
  product,
  selected,
  selecting,
  onOpen,
  actions,
  feedback,
}: {
  product: Product;
  selected: boolean;
  /** Each tap ticks or unticks it. */
  selecting: boolean;
  onOpen: () => void;
  /** What the menu offers at this moment. */
  actions: () => readonly ZvObjectAction[];
  feedback: PlayFeedback;
}): (content: ReactNode) => ReactNode {
  const [menu, setMenu] = useState<'shown' | 'hidden'>();
  return (content) => (
    <div
      {...raisedSurface({ selected, className: styles.surface })}
      data-product={product.id}
      data-repeats={selecting || undefined}
      {...objectArea(onOpen)}
      onPointerEnter={({ pointerType }) => pointerType === 'mouse' && setMenu('shown')}
      onPointerLeave={() => setMenu(menu && 'hidden')}
    >
      {content}
      {/* It stays when the mouse goes on to what it has opened, which else would come to nothing. */}
      {menu && (
        <div className={styles.menu} data-state={menu}>
          <ZvObjectMenuButton actions={actions} tooltip="گزینه‌های محصول" onOpened={feedback} />
        </div>
      )}
    </div>
  );
}
