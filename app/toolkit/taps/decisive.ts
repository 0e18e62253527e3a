/**
 * The props of a decisive control. `judgeTaps` puts the `ref` in here that watches it: buttons are there before the
 * code that judges their taps.
 */
export const decisiveControl: { ref?: (control: Element | null) => (() => void) | undefined } = {};
