/*
 * Draws the view of a held product over the page and ends it when its surroundings change. The
 * held product owns the state and gives notice of each change; the overlay measures its layer,
 * works out a place beside the finger and then lets the panel draw there. In return the panel
 * gives the held product its hit test, which turns later finger positions into an index of the
 * actions. When the finger has gone, the view stays until its leaving motion ends, and then it is
 * finished.
 */
import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ShrunkBox } from '../../../design/text/shrunk.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { motionEnded } from '../../../toolkit/motion-ended.ts';
import { TopLayer } from '../../../toolkit/pages/page-stack-view.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { ActionsWatch, type ChangingActions } from './actions-watch.tsx';
import styles from './held-preview.module.css';
import { type HeldPreviewPlace, placeHeldPreview } from './held-preview-place.ts';
import type { HeldProduct, HeldView } from './held-product.ts';

type Held = HeldProduct<ZvObjectAction, ReactNode>;

/** Shows a held product beside the finger, with what can be done with it. Takes no touches itself. */
export function HeldPreview({ held, ...actions }: { held: Held } & ChangingActions) {
  const view = useListenable(held, ({ view: shown }) => shown);
  return (
    view && (
      <>
        <Overlay held={held} view={view} />
        {!view.isLeaving && <ActionsWatch {...actions} onChange={() => held.finish()} />}
      </>
    )
  );
}

/**
 * The first render has only the empty layer. Its size is read in a layout effect, which sets the
 * place before the browser paints, so the panel isn't seen jumping.
 */
function Overlay({ held, view }: { held: Held; view: HeldView<ZvObjectAction, ReactNode> }) {
  const layer = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<HeldPreviewPlace>();
  const isInFront = usePlace(({ applicationState }) => applicationState === 'resumed');
  const { isLeaving } = view;
  const { from } = view.choice;
  useLayoutEffect(() => {
    const element = layer.current;
    if (!element) return;
    // The finger is given in viewport coordinates and the place in those of the layer, so the
    // layer's origin is taken off. The layer's padding serves as the safe margins at top and
    // bottom.
    const { x, y, width, height } = element.getBoundingClientRect();
    const { paddingTop, paddingBottom } = getComputedStyle(element);
    const safe = { top: Number.parseFloat(paddingTop), bottom: Number.parseFloat(paddingBottom) };
    // `from` stays the same object while the finger moves, so the panel is placed once per hold
    // and doesn't follow the finger.
    setPlace(placeHeldPreview({ x: from.x - x, y: from.y - y }, { width, height }, safe));
  }, [from]);
  // A screen that turns, or a keyboard that comes, moves everything away from the finger.
  useEffect(() => {
    const finish = () => held.finish();
    window.addEventListener('resize', finish);
    return () => window.removeEventListener('resize', finish);
  }, [held]);
  useEffect(() => {
    if (!isInFront) held.finish();
  }, [held, isInFront]);
  useEffect(() => {
    if (!isLeaving || !layer.current) return;
    // If a new hold begins during the fade, the cleanup clears this flag, and the late end of the
    // old motion can't finish the new view.
    let isWanted = true;
    void motionEnded(layer.current).then(() => isWanted && held.finish());
    return () => {
      isWanted = false;
    };
  }, [held, isLeaving]);
  return (
    <TopLayer>
      <div ref={layer} className={styles.layer} data-closing={isLeaving || undefined}>
        {place && <Panel held={held} view={view} place={place} />}
      </div>
    </TopLayer>
  );
}

/**
 * Gives up parts as its height shrinks: the preview needs 135, the hint 93, and the actions are
 * shown regardless. At a height of 100 there are a hint and actions, but no preview. Buttons share
 * the width up to 52 pixels each: five in a width of 200 get (200 - 10) / 5 = 38.
 */
function Panel({
  held,
  view: { actions, preview, choice },
  place: { isAbove, ...box },
}: {
  held: Held;
  view: HeldView<ZvObjectAction, ReactNode>;
  place: HeldPreviewPlace;
}) {
  const row = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The buttons are the row's children in the order of `actions`, so a child's index is the
    // index of its action. Right and bottom edges are left out, so a point on the border of two
    // touching buttons belongs to one of them.
    held.hit = ({ x, y }) => {
      const at = [...(row.current?.children ?? [])].findIndex((button) => {
        const { left, right, top, bottom } = button.getBoundingClientRect();
        return x >= left && x < right && y >= top && y < bottom;
      });
      return at < 0 ? undefined : at;
    };
  }, [held]);
  const { selected } = choice;
  return (
    <div
      className={styles.panel}
      data-key="catalog-held-preview"
      data-above={isAbove || undefined}
      style={{ left: box.left, top: box.top, width: box.width, height: box.height }}
    >
      {box.height >= 135 && (
        <div className={styles.preview}>
          <ShrunkBox>{preview}</ShrunkBox>
        </div>
      )}
      {box.height >= 93 && (
        <div className={styles.hint} aria-live="polite">
          {(selected !== undefined && actions[selected]?.label) || 'برای انتخاب، روی گزینه رها کنید'}
        </div>
      )}
      <div
        ref={row}
        role="listbox"
        className={styles.actions}
        data-spaced={box.height >= 102 || undefined}
        style={{ '--button': `${Math.min(52, (box.width - 10) / actions.length)}px` } as CSSProperties}
      >
        {actions.map(({ label, icon }, index) => (
          // biome-ignore lint/a11y/useFocusableInteractive: only the finger that rests on the screen can choose
          <div
            key={label}
            role="option"
            aria-label={label}
            aria-selected={index === selected}
            data-key={`preview-action-${index}`}
            className={styles.action}
            data-selected={index === selected || undefined}
          >
            {typeof icon === 'string' ? <Icon name={icon as IconName} size={23} /> : icon}
          </div>
        ))}
      </div>
    </div>
  );
}
