/*
 * Holds what is typed as plain text and reads it only on saving, from the button or from the field
 * itself. A number within the limits closes the route with that number; otherwise the dialog stays
 * open and shows the error. Cancelling closes the route without a value, so that the caller can
 * tell it from a chosen 0.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../toolkit/controls/button.tsx';
import { TextField } from '../../toolkit/controls/text-field.tsx';
import { allowCharacters } from '../../toolkit/controls/text-formatter.ts';
import { AlertDialog } from '../../toolkit/overlays/dialog.tsx';
import type { StackRoute } from '../../toolkit/pages/stack-route.ts';
import styles from './quantity-dialog.module.css';
import type { QuantityLimits } from './quantity-limits.ts';
import { readQuantity } from './read-quantity.ts';

const digitsOnly = [allowCharacters(/[0-9۰-۹٠-٩]/)];

/** Asks for a quantity and closes its route with it. */
export function QuantityDialog({
  route,
  quantity,
  limits,
}: {
  route: StackRoute<number>;
  quantity: number;
  limits: QuantityLimits;
}) {
  // `quantity` only fills the field at first: a later change of it does not overwrite the typing.
  const [text, setText] = useState(String(quantity));
  const [error, setError] = useState<string>();
  const field = useRef<HTMLInputElement>(null);
  // Selected before the first paint, so that the first digit typed replaces the old quantity.
  useLayoutEffect(() => field.current?.select(), []);
  const save = () => {
    const read = readQuantity(text, limits);
    // Asked with `in`, because a quantity of 0 is valid but falsy.
    if ('quantity' in read) route.close(read.quantity);
    else {
      setError(read.error);
      field.current?.focus();
    }
  };
  return (
    <AlertDialog
      title="تعداد کالا"
      actions={
        <>
          <Button variant="text" onClick={() => route.close()}>
            انصراف
          </Button>
          <Button onClick={save}>ذخیره تعداد</Button>
        </>
      }
    >
      <TextField
        ref={field}
        className={styles.field}
        label="تعداد"
        helper={`از ${limits.min} تا ${limits.max} عدد`}
        error={error}
        dir="ltr"
        inputMode="numeric"
        enterKeyHint="done"
        autoComplete="off"
        autoCorrect="off"
        value={text}
        onChange={setText}
        formatters={digitsOnly}
        onSubmit={save}
      />
    </AlertDialog>
  );
}
