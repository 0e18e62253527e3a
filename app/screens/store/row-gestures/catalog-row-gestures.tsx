import { type ReactNode, use, useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { PlayFeedback } from '../../../design/haptic.ts';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import type { PressNews } from '../../../toolkit/gestures/press.ts';
import { RowSlide, startSign } from '../../../toolkit/gestures/row-slide.ts';
import { usePress } from '../../../toolkit/gestures/use-press.tsx';
import { motionEnded } from '../../../toolkit/motion-ended.ts';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { RouteContext } from '../../../toolkit/pages/route-layer.tsx';
import { ActionsWatch, type ChangingActions } from './actions-watch.tsx';
import styles from './catalog-row-gestures.module.css';
import { HeldProduct } from './held-product.ts';
import { dragRow, settleRow } from './row-swipe.ts';

const HeldPreview = lazyScreen(async () => (await import('./held-preview.tsx')).HeldPreview);

const settleMs = 145;
const holdMs = 500;

/**
 * `actions` are what a resting finger can choose from, beside the `preview`. All of these are asked for when needed,
 * and nothing stays open over others.
 */
export interface CatalogRowGesturesProps extends ChangingActions {
  readonly productId: number;
  /** Off while the shopper ticks products. */
  readonly enabled: boolean;
  readonly preview: () => ReactNode;
  /** Behind the row: where it begins, and where it ends. */
  readonly startAction: () => ZvObjectAction;
  readonly endAction: () => ZvObjectAction;
  readonly feedback: PlayFeedback;
  readonly children: ReactNode;
}

/** Swipe actions and long press of a row: it slides aside and uncovers an action, and shows a resting finger more of its product. */
export function CatalogRowGestures({
  productId,
  enabled,
  actions,
  changes,
  preview,
  startAction,
  endAction,
  feedback,
  children,
}: CatalogRowGesturesProps) {
  const route = use(RouteContext);
  const element = useRef<HTMLElement>(null);
  const [slide] = useState(() => new RowSlide(settleMs));
  const [held] = useState(() => new HeldProduct<ZvObjectAction, ReactNode>(feedback));
  /** What the row has uncovered, until it lies over it again. */
  const [side, setSide] = useState<'start' | 'end'>();

  const attach = useCallback(
    (sliding: HTMLDivElement) => {
      element.current = sliding;
      return slide.attach(sliding);
    },
    [slide],
  );
  const rest = async (offset: number) => {
    slide.slideTo(offset);
    if (element.current) await motionEnded(element.current);
    if (slide.offset === 0) setSide(undefined);
  };
  const drag = (by: number) => {
    const offset = dragRow(slide.offset, by);
    slide.place(offset);
    if (offset !== 0 && element.current) {
      setSide(Math.sign(offset) === startSign(element.current) ? 'end' : 'start');
    }
  };
  const follow = (news: PressNews) => {
    switch (news.type) {
      case 'swipe move':
        drag(news.by);
        break;
      case 'swipe end': {
        const offset = settleRow(slide.offset, news.speed);
        if (offset !== 0) feedback('select');
        void rest(offset);
        break;
      }
      case 'swipe cancel':
      case 'tap':
        if (side) void rest(0);
        break;
      case 'long press':
        if (!side && route?.isCurrent !== false) held.begin(news, actions(), preview());
        break;
      case 'hold move':
        held.move(news);
        break;
      case 'hold end': {
        const chosen = held.end(news);
        if (chosen && route?.isCurrent !== false) run(chosen, actions());
        break;
      }
      case 'hold cancel':
        held.cancel();
        break;
    }
  };
  const press = usePress(
    { longPressMs: enabled ? holdMs : undefined, fingersOnly: true, swipe: enabled },
    follow,
  );

  // Another product, or none: nothing of this one stays open.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the product that counts
  useLayoutEffect(
    () => () => {
      slide.place(0);
      setSide(undefined);
      held.finish();
    },
    [productId, slide, held],
  );

  return (
    <div ref={press} className={styles.row} data-side={side}>
      {side && (
        <>
          <Reveal
            side={side}
            action={side === 'start' ? startAction : endAction}
            onPress={() => void rest(0)}
          />
          <ActionsWatch actions={actions} changes={changes} onChange={() => void rest(0)} />
        </>
      )}
      <div ref={attach} className={styles.slide} data-key="catalog-row-slide">
        {children}
      </div>
      <HeldPreview held={held} actions={actions} changes={changes} />
    </div>
  );
}

function Reveal({
  side,
  action,
  onPress,
}: {
  side: 'start' | 'end';
  action: () => ZvObjectAction;
  onPress: () => void;
}) {
  const shown = action();
  return (
    <div className={styles.reveal} data-key="catalog-row-reveal" data-side={side}>
      <button
        type="button"
        className={styles.action}
        onClick={() => {
          onPress();
          run(shown, [action()]);
        }}
      >
        {typeof shown.icon === 'string' ? <Icon name={shown.icon as IconName} /> : shown.icon}
        <span className={styles.label}>{shown.label}</span>
      </button>
    </div>
  );
}

/** Does what the shopper saw and chose, unless that no longer stands among what can be done. */
function run({ label }: ZvObjectAction, available: readonly ZvObjectAction[]): void {
  available.find((action) => action.label === label)?.onSelected();
}
