/** Goes to every decisive control. Whoever judges taps puts in here how to watch one, and gets back how to stop. */
export const decisiveControl: { ref?: (control: Element | null) => (() => void) | undefined } = {};
