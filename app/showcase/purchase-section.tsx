/*
 * Shows the buy button, the quantity control and the save indicator, first as one working flow and
 * then in fixed states. Only `Purchase` reacts to presses; the samples below it get a handler
 * without effect or none at all.
 */
import { useState } from 'react';
import type { CollectionSaveState } from '../data/collections/collection-save-state.ts';
import { ZvBuyButton } from '../design/product/buy-button.tsx';
import { ZvCartActionTransition } from '../design/product/cart-action-transition.tsx';
import { ZvCartSaveIndicator } from '../design/product/cart-save-indicator.tsx';
import { ZvQuantity } from '../design/product/quantity.tsx';
import { Specimen } from './section.tsx';

const nothing = () => undefined;

export function PurchaseSection() {
  // The quantities 0, 1 and 12 meet a `max` of 12, so the last one sits at its limit. `as const`
  // keeps the save states as literal types instead of plain strings.
  return (
    <>
      <Specimen title="خرید، با شمارش">
        <Purchase />
      </Specimen>
      <Specimen title="دکمهٔ خرید" row>
        {[300, 160, 150, 60].map((width) => (
          <div key={width} style={{ inlineSize: width }}>
            <ZvBuyButton label="افزودن به سبد" icon="add_shopping_cart" onPressed={nothing} />
          </div>
        ))}
        <div style={{ inlineSize: 200 }}>
          <ZvBuyButton label="انتخاب مدل" icon="tune" />
        </div>
      </Specimen>
      <Specimen title="تعداد" row>
        {[0, 1, 12].map((quantity) => (
          <ZvQuantity key={quantity} quantity={quantity} max={12} onChanged={nothing} />
        ))}
      </Specimen>
      <Specimen title="ذخیره شدن" row>
        {(['idle', 'saving', 'queued'] as const).map((state) => (
          <ZvCartSaveIndicator key={state} saveState={state}>
            <ZvQuantity quantity={3} onChanged={nothing} />
          </ZvCartSaveIndicator>
        ))}
      </Specimen>
    </>
  );
}

function Purchase() {
  // Zero means not in the cart: it decides both `inCart` and whether the button or the quantity
  // control is shown.
  const [quantity, setQuantity] = useState(0);
  const [saveState, setSaveState] = useState<CollectionSaveState>('idle');
  // The quantity changes at once, while the saving state is only played: a timer sets it to 'idle'
  // after 1200 ms. Going from 0 to 1 shows the quantity control, and a change back to 0 returns
  // the button.
  const change = (next: number) => {
    setQuantity(next);
    setSaveState('saving');
    setTimeout(() => setSaveState('idle'), 1200);
  };
  return (
    <ZvCartActionTransition productId={1} inCart={quantity > 0} saveState={saveState}>
      {quantity > 0 ? (
        <ZvQuantity quantity={quantity} onChanged={change} expand />
      ) : (
        <ZvBuyButton label="افزودن به سبد" icon="add_shopping_cart" onPressed={() => change(1)} />
      )}
    </ZvCartActionTransition>
  );
}
