import type { RefCallback } from 'react';

/** Goes to every decisive control. Whoever judges taps puts in here how to watch one. */
export const decisiveControl: { ref?: RefCallback<HTMLElement> } = {};
