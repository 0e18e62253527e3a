import type { KeyboardEvent } from 'react';
import { persianDigits } from '../../base/digits.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { showDialog } from '../../toolkit/dialog.tsx';
import { useRootPageStack } from '../../toolkit/page-stack-view.tsx';
import { tooltip } from '../../toolkit/tooltip.tsx';
import { Switcher } from '../switcher.tsx';
import styles from './quantity.module.css';
import { QuantityDialog } from './quantity-dialog.tsx';
import { quantityLimits } from './quantity-limits.ts';

/**
 * How many of a thing are in the cart. It shows what it is given: `onChanged` asks for another quantity,
 * never for the present one nor one outside the limits.
 */
export function ZvQuantity({
  quantity,
  onChanged,
  min = 0,
  max,
  expand = false,
}: {
  quantity: number;
  onChanged: (quantity: number) => void;
  min?: number;
  /** Without one, and at the most, 999. */
  max?: number | undefined;
  /** As wide as what holds it. */
  expand?: boolean;
}) {
  const stack = useRootPageStack();
  const limits = quantityLimits(min, max);
  const change = (next: number | undefined) => {
    if (next !== undefined && next !== quantity && next >= limits.min && next <= limits.max) onChanged(next);
  };
  const edit = async () =>
    change(
      await showDialog<number>(stack, {
        view: (route) => <QuantityDialog route={route} quantity={quantity} limits={limits} />,
      }),
    );
  // Screen readers count up and down with the arrows.
  const count = (event: KeyboardEvent) => {
    const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    change(quantity + step);
  };
  return (
    <div dir="ltr" className={classNames(styles['quantity'], expand && styles['expanded'])}>
      <IconButton
        icon={quantity === 1 ? 'delete' : 'remove'}
        label={quantity === 1 ? 'حذف از سبد' : 'کاهش تعداد'}
        className={styles['step']}
        disabled={quantity <= limits.min}
        onClick={() => change(quantity - 1)}
      />
      <button
        type="button"
        role="spinbutton"
        {...tooltip('ویرایش تعداد')}
        aria-valuenow={quantity}
        aria-valuetext={persianDigits(String(quantity))}
        aria-valuemin={limits.min}
        aria-valuemax={limits.max}
        className={styles['number']}
        onClick={() => void edit()}
        onKeyDown={count}
      >
        <Switcher id={quantity} className={styles['digits']}>
          <span>{persianDigits(String(quantity))}</span>
        </Switcher>
      </button>
      <IconButton
        icon="add"
        label="افزایش تعداد"
        className={styles['step']}
        disabled={quantity >= limits.max}
        onClick={() => change(quantity + 1)}
      />
    </div>
  );
}
