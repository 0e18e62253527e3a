type Event = Pick<globalThis.Event, 'preventDefault' | 'stopPropagation'>;

/** Disabled state of a button (`aria-disabled`). Unlike `disabled` it keeps the focus, and with it the reader's place. */
export interface OutOfUse {
  /** It works on what it was pressed for, and says so. `disabled` is for what can't be pressed at all. */
  readonly busy?: boolean | undefined;
  /** It has led step by step to where there is no next one, such as the last photo. */
  readonly ended?: boolean | undefined;
}

const ended = {
  disabled: false,
  'aria-disabled': true,
  onClick: (event: Event) => {
    event.preventDefault(); // nor does it send its form
    event.stopPropagation();
  },
};

const busy = {
  ...ended,
  'aria-busy': true,
  // The reader of a phone has no word for that.
  'aria-description': 'در حال انجام',
};

/** Props of a button that is disabled for now, but keeps the focus (`aria-disabled`). */
export function outOfUse(button: OutOfUse): Partial<typeof busy> | undefined {
  if (button.busy) return busy;
  return button.ended ? ended : undefined;
}
