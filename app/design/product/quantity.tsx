import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { persianDigits } from '../../base/digits.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { showDialog } from '../../toolkit/overlays/show.tsx';
import { tooltip } from '../../toolkit/overlays/tooltip.ts';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useRootPageStack } from '../../toolkit/pages/page-stack-view.tsx';
import { decisiveControl } from '../../toolkit/taps/decisive.ts';
import { Switcher } from '../switcher.tsx';
import styles from './quantity.module.css';
import { quantityLimits } from './quantity-limits.ts';

const QuantityDialog = lazyScreen(async () => (await import('./quantity-dialog.tsx')).QuantityDialog);

/** Where the arrow keys lead, by which screen readers count as well. The larger numbers are at the right. */
const steps: Readonly<Record<string, number>> = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 };

/**
 * A stepper for the number of pieces in the cart. It is controlled: `onChanged` asks for another quantity. What is
 * beyond `max`, because the shop has sold some meanwhile, can still be taken back step by step. It comes in the place
 * of the buy button, whose taps it does not take.
 */
export function ZvQuantity({
  quantity,
  of,
  name,
  onChanged,
  min = 0,
  max,
  expand = false,
}: {
  quantity: number;
  /** What is counted: the number of another thing comes without a motion. */
  of?: unknown;
  /** Its name: among others like it, a screen reader says it with each button. */
  name?: string;
  onChanged: (quantity: number) => void;
  min?: number;
  /** Without one, and at the most, 999. */
  max?: number | undefined;
  /** As wide as what holds it. */
  expand?: boolean;
}) {
  const stack = useRootPageStack();
  const limits = quantityLimits(min, max);
  const canAdd = quantity < limits.max;
  const canTake = quantity > limits.min;
  // The cart may change while the dialog is open.
  const present = useRef(quantity);
  const isAsked = useRef(false);
  useLayoutEffect(() => {
    if (isAsked.current) void import('../../toolkit/say.ts').then(({ say }) => say(inWords(quantity)));
    isAsked.current = false;
    present.current = quantity;
  }, [quantity]);
  /** By a button, which itself has nothing new to say. */
  const change = (next: number) => {
    isAsked.current = true;
    onChanged(next);
  };
  const edit = async () => {
    const next = await showDialog<number>(stack, {
      view: (route) => <QuantityDialog route={route} quantity={quantity} limits={limits} />,
    });
    if (next !== undefined && next !== present.current) onChanged(next);
  };
  const count = (event: KeyboardEvent) => {
    const step = steps[event.key];
    if (step === undefined) return;
    event.preventDefault();
    if (step > 0 ? canAdd : canTake) onChanged(quantity + step);
  };
  return (
    <div dir="ltr" className={classNames(styles.quantity, expand && styles.expanded)}>
      <IconButton
        icon={quantity === 1 ? 'delete' : 'remove'}
        label={quantity === 1 ? 'حذف از سبد' : 'کاهش تعداد'}
        aria-description={name}
        className={styles.step}
        ended={!canTake}
        // The last piece takes its line along: what comes up in its place is not meant by the same taps.
        data-repeats={quantity > 1 || undefined}
        {...decisiveControl}
        onClick={() => change(quantity - 1)}
      />
      <button
        type="button"
        role="spinbutton"
        {...tooltip('ویرایش تعداد')}
        aria-description={name}
        aria-valuenow={quantity}
        aria-valuetext={inWords(quantity)}
        aria-valuemin={limits.min}
        aria-valuemax={limits.max}
        className={styles.number}
        {...decisiveControl}
        onClick={() => void edit()}
        onKeyDown={count}
      >
        <Switcher id={quantity} of={of} className={styles.digits}>
          <span>{inWords(quantity)}</span>
        </Switcher>
      </button>
      <IconButton
        icon="add"
        label="افزایش تعداد"
        aria-description={name}
        className={styles.step}
        ended={!canAdd}
        data-repeats
        {...decisiveControl}
        onClick={() => change(quantity + 1)}
      />
    </div>
  );
}

function inWords(quantity: number): string {
  return persianDigits(String(quantity));
}
