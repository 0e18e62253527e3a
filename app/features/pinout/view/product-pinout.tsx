import { type ComponentType, memo, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { BoardPinout } from '../../../domain/board-pinout.ts';
import type { Preferences } from '../../../platform/platform.ts';
import { spareMoment } from '../../../toolkit/spare-moment.ts';
import { useSeen } from '../../../toolkit/use-seen.tsx';
import type { PinoutCardProps } from './pinout-card.tsx';
import styles from './product-pinout.module.css';

export interface ProductPinoutProps {
  readonly productId: number;
  /** Asked once for each product. May take its time as long as `isWanted`. */
  readonly loadPinout: (productId: number, isWanted: () => boolean) => Promise<BoardPinout | undefined>;
  /** Keeps what the shopper opened, turned and switched. */
  readonly preferences: Preferences;
  /** Follows the link to where the pinout comes from. */
  readonly onOpenSource: (url: string) => Promise<void> | void;
}

/**
 * The card with the pins of a board; nothing for a product without any. It comes as soon as the screen stands still, or
 * when a shopper who reads on gets near: who is there before it sees what lies below go away.
 */
export const ProductPinout = memo(function ProductPinout(props: ProductPinoutProps) {
  const { productId, preferences, onOpenSource } = props;
  const approach = useRef<HTMLDivElement>(null);
  const board = useBoard(props);
  const isNear = useSeen(approach);
  const hasTime = useSpareMoment(board !== undefined);
  const PinoutCard = usePinoutCard(board !== undefined && (isNear || hasTime));
  return (
    <div className={styles.place}>
      <div ref={approach} className={styles.approach} />
      {PinoutCard && board && (
        <PinoutCard key={productId} board={board} preferences={preferences} onOpenSource={onOpenSource} />
      )}
    </div>
  );
});

function useBoard({ productId, loadPinout }: ProductPinoutProps): BoardPinout | undefined {
  const [board, setBoard] = useState<BoardPinout>();
  const load = useEffectEvent(loadPinout);
  useEffect(() => {
    let isWanted = true;
    load(productId, () => isWanted).then(
      (answer) => isWanted && setBoard(answer),
      () => undefined, // the page is as good without it
    );
    return () => {
      isWanted = false;
    };
  }, [productId]);
  return board?.productId === productId ? board : undefined;
}

/** Whether there has been time for more since it is asked for. */
function useSpareMoment(isAsked: boolean): boolean {
  const [hasCome, setCome] = useState(false);
  useEffect(() => {
    if (!isAsked) return;
    let isWanted = true;
    void spareMoment().then(() => isWanted && setCome(true));
    return () => {
      isWanted = false;
    };
  }, [isAsked]);
  return hasCome;
}

function usePinoutCard(isNeeded: boolean): ComponentType<PinoutCardProps> | undefined {
  const [loaded, setLoaded] = useState<{ readonly view: ComponentType<PinoutCardProps> }>();
  useEffect(() => {
    if (!isNeeded) return;
    import('./pinout-card.tsx').then(
      ({ PinoutCard }) => setLoaded({ view: PinoutCard }),
      () => undefined,
    );
  }, [isNeeded]);
  return loaded?.view;
}
