/*
 * Turns the nodes of a parsed HTML tree into words, breaks, code and links that share their lines,
 * with emphasis as the one kind that holds parts of its own. Each call of `richText` makes a new
 * writer, which walks the tree in order and remembers in `_gap` what has to stand between the
 * words before and those to come. A gap is written only when the next readable part arrives, so
 * none is left over at the start or the end. Links pass through `linkTarget`, and one that it
 * turns down is written as plain text.
 */
import { buildSettings } from '../../base/build-settings.ts';
import { Uri } from '../../base/uri.ts';
import { textDirection } from '../../design/text/text-direction.ts';
import { gapAround, type HtmlElement, type HtmlNode, textOf } from './html-tree.ts';

export type Emphasis = 'strong' | 'em' | 'del' | 'u';

export type RichPart =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'break' }
  | { readonly kind: 'code'; readonly text: string }
  | { readonly kind: 'link'; readonly url: Uri; readonly label: string }
  | { readonly kind: 'emphasis'; readonly emphasis: Emphasis; readonly parts: readonly RichPart[] };

/** What is written in the same lines, one after the other. */
export interface RichText {
  readonly direction: 'rtl' | 'ltr';
  readonly parts: readonly RichPart[];
}

/** Where links lead. */
export interface LinkRules {
  /** The page of the text; the shop's site when there is none. */
  readonly baseUri: Uri | undefined;
}

const emphases: ReadonlyMap<string, Emphasis> = new Map([
  ['strong', 'strong'],
  ['b', 'strong'],
  ['em', 'em'],
  ['i', 'em'],
  ['del', 'del'],
  ['s', 'del'],
  ['u', 'u'],
]);

/** Nothing for nodes that leave nothing to be read. */
export function richText(nodes: readonly HtmlNode[], links: LinkRules): RichText | undefined {
  // The nodes are written before `hasContent` is asked, as writing is what sets it. White space
  // and a lone br do give parts, yet leave it false.
  const writer = new RichTextWriter(links);
  const parts = writer.write(nodes);
  return writer.hasContent ? { direction: textDirection(textOf(nodes)), parts } : undefined;
}

class RichTextWriter {
  hasContent = false;
  private readonly _links: LinkRules;
  /** What keeps the next words apart from those before. */
  private _gap: 'line' | 'space' | undefined;

  constructor(links: LinkRules) {
    this._links = links;
  }

  write(nodes: readonly HtmlNode[]): RichPart[] {
    const parts: RichPart[] = [];
    for (const node of nodes) {
      if (typeof node === 'string') this._writeText(parts, node.replace(/\s+/g, ' '));
      else this._writeElement(parts, node);
    }
    return parts;
  }

  private _writeElement(parts: RichPart[], element: HtmlElement): void {
    const { name, children } = element;
    const emphasis = emphases.get(name);
    if (name === 'br') {
      // The break parts the words already. A div with "a", then a br, then "b" thus gives one
      // break and not two.
      this._gap = undefined;
      parts.push({ kind: 'break' });
    } else if (name === 'code') {
      // Taken as written, while other text has its white space folded into single spaces.
      const text = textOf(children);
      if (text.trim() !== '') this._add(parts, { kind: 'code', text });
    } else if (name === 'a') {
      this._writeLink(parts, element);
    } else if (emphasis) {
      parts.push({ kind: 'emphasis', emphasis, parts: this.write(children) });
    } else {
      const gap = gapAround(name);
      this._keepApart(gap);
      parts.push(...this.write(children));
      this._keepApart(gap);
    }
  }

  private _writeText(parts: RichPart[], text: string): void {
    // White space alone is kept as a part but goes past `_add`: it neither uses up a waiting gap
    // nor counts as content.
    if (text.trim() !== '') this._add(parts, { kind: 'text', text });
    else if (text !== '') parts.push({ kind: 'text', text });
  }

  private _writeLink(parts: RichPart[], { attributes, children }: HtmlElement): void {
    const text = textOf(children).replace(/\s+/g, ' ');
    const url = linkTarget(attributes.href, this._links);
    // A link without words, such as one around a dropped picture, shows its host instead.
    if (url) this._add(parts, { kind: 'link', url, label: text.trim() || url.host });
    else this._writeText(parts, text);
  }

  private _add(parts: RichPart[], part: RichPart): void {
    // The gap goes into the list of the part that follows, so one that waits before an emphasis is
    // written inside it.
    if (this._gap === 'line') parts.push({ kind: 'break' });
    if (this._gap === 'space') parts.push({ kind: 'text', text: ' ' });
    this._gap = undefined;
    this.hasContent = true;
    parts.push(part);
  }

  private _keepApart(gap: 'line' | 'space' | undefined): void {
    // A line outranks a space, and an element without a gap leaves the waiting one as it is. The
    // end of a td asks for a space and the end of its tr for a line, so the next row begins after
    // one break.
    if (this.hasContent && this._gap !== 'line') this._gap = gap ?? this._gap;
  }
}

/** The address of a link; nothing for one that leads nowhere, or to a place that is not safe. */
function linkTarget(href: string | undefined, { baseUri }: LinkRules): Uri | undefined {
  const written = href?.trim() ?? '';
  if (written === '' || written.startsWith('#')) return undefined;
  const reference = Uri.parse(encodeForeign(written));
  const url = reference && (baseUri ?? Uri.https(buildSettings.storeHost, '/')).resolve(reference);
  // Asked after resolving, since a relative address has its scheme and host only from the base.
  const isSafe = url?.scheme === 'https' && url.host !== '' && url.userInfo === undefined;
  return isSafe ? url : undefined;
}

/** Editors write Persian letters and spaces into addresses, which only hold a few signs. */
function encodeForeign(address: string): string {
  // A lone surrogate would make `encodeURIComponent` throw, so the text is made well formed first.
  // A space becomes %20, while the percent sign is left alone, so that what is encoded already is
  // not encoded twice.
  return address.toWellFormed().replace(/[^\x21-\x7e]|["<>\\^`{|}]/gu, encodeURIComponent);
}
