import type { ComponentProps } from 'react';

type ButtonAttributes = Pick<ComponentProps<'button'>, 'onClick' | 'aria-busy' | 'aria-disabled'>;

/**
 * For a button that works on what it was pressed for: unlike a disabled one it keeps the focus and says that it is
 * busy, and it takes no press until it is done.
 */
export const whileBusy: ButtonAttributes = {
  'aria-busy': true,
  'aria-disabled': true,
  onClick: (event) => {
    event.preventDefault(); // nor does it send its form
    event.stopPropagation();
  },
};
