import { type FrameDepth, wordedAddress } from './frame-address.ts';

/** What a document says of itself, in a request to its own address: the word, and the ticket that it was given. */
export const frameWord = 'frame-word';

export interface FramePlace {
  readonly depth: FrameDepth;
  readonly key: string;
  readonly port: number;
  /** Lets the document say one word. It is gone before the scripts of a frame could use it to speak for the page. */
  readonly ticket: string;
}

/**
 * What runs in each document before anything of its own. A frame that a script has made is asked for like the page's
 * own: only in there can it be seen that it lies "inside", and not before the page goes on is that said. A document
 * that stands for a `lost` one says so where it is the page's own.
 */
export function frameScript({ depth, key, port, ticket }: FramePlace, isLost = false): string {
  const here = `.${key}.localhost:${port}`;
  const saying = `{
  let above = location.ancestorOrigins?.[0] ?? '';
  try { above = parent.location.host; } catch {}
  const word = above.endsWith('${here}') ? 'inside' : ${isLost ? "'lost'" : 'undefined'};
  const request = new XMLHttpRequest();
  request.open('GET', location.href, false);
  if (word) try { request.setRequestHeader('${frameWord}', word + ' ${ticket}'); request.send(); } catch {}
}`;
  // Where the document's own scripts want to go, the host has to be asked as well, whatever the scheme.
  const leading = `navigation.addEventListener('navigate', (event) => {
  if (!event.cancelable || event.formData || new URL(event.destination.url).host.endsWith('${here}')) return;
  event.preventDefault();
  location.href = '${wordedAddress('', depth, key, port)}' + encodeURIComponent(event.destination.url);
})`;
  return `<script>${depth === 'page' ? saying : ''}
${leading}</script>`;
}
