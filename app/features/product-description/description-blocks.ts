import { parseInteger } from '../../base/json.ts';
import { textDirection } from '../../design/text/text-direction.ts';
import { type DescriptionTable, readTable } from './description-table.ts';
import { type HtmlElement, type HtmlNode, readHtml, textOf } from './html-tree.ts';
import { type LinkRules, type RichText, richText } from './rich-text.ts';

export type DescriptionBlock =
  | { readonly kind: 'paragraph'; readonly text: RichText }
  | { readonly kind: 'heading'; readonly level: number; readonly text: RichText }
  | { readonly kind: 'quote'; readonly blocks: readonly DescriptionBlock[] }
  | DescriptionList
  | DescriptionTable
  | { readonly kind: 'code'; readonly code: string; readonly language: string | undefined }
  | { readonly kind: 'rule' };

export interface DescriptionList {
  readonly kind: 'list';
  /** The number of the first item; nothing for a list without numbers. */
  readonly start: number | undefined;
  readonly items: readonly (readonly DescriptionBlock[])[];
}

export interface Description {
  /** From left to right only when all of it is. */
  readonly direction: 'rtl' | 'ltr';
  /** From top to bottom. */
  readonly blocks: readonly DescriptionBlock[];
}

/** Reads a description as the shop's editors wrote it. */
export function readDescription(html: string, links: LinkRules): Description {
  const { children } = readHtml(html);
  return { direction: textDirection(textOf(children)), blocks: new BlockReader(links).read(children) };
}

const frames = new Set(['p', 'div', 'section', 'article', 'main', 'li', 'figure', 'figcaption']);

class BlockReader {
  private readonly _links: LinkRules;
  /** How many more places the tables may have. Even rows never need more: only 10,000 elements are read. */
  private _places = 10_000;

  constructor(links: LinkRules) {
    this._links = links;
  }

  read(nodes: readonly HtmlNode[]): DescriptionBlock[] {
    const blocks: DescriptionBlock[] = [];
    let run: HtmlNode[] = [];
    const endRun = () => {
      const text = textOf(run).trim() === '' ? undefined : richText(run, this._links);
      if (text) blocks.push({ kind: 'paragraph', text });
      run = [];
    };
    for (const node of nodes) {
      const found = typeof node === 'string' ? undefined : this._blocksOf(node);
      if (found) {
        endRun();
        blocks.push(...found);
      } else run.push(node);
    }
    endRun();
    return blocks;
  }

  /** Nothing for an element that belongs into the lines of a paragraph. */
  private _blocksOf(element: HtmlElement): readonly DescriptionBlock[] | undefined {
    const { name, children } = element;
    if (frames.has(name)) return this.read(children);
    switch (name) {
      case 'ul':
      case 'ol':
        return [this._listOf(element)];
      case 'table':
        return this._tableOf(element);
      case 'pre':
        return listOf(codeOf(element));
      case 'blockquote':
        return [{ kind: 'quote', blocks: this.read(children) }];
      case 'hr':
        return [{ kind: 'rule' }];
    }
    if (!/^h[1-6]$/.test(name)) return undefined;
    const text = richText(children, this._links);
    return text ? [{ kind: 'heading', level: Number(name[1]), text }] : [];
  }

  /** A table that finds no room is read as text, row by row. */
  private _tableOf(element: HtmlElement): readonly DescriptionTable[] | undefined {
    const table = readTable(element, this._links, this._places);
    if (!table) return undefined;
    this._places -= table.columns * table.rows.length;
    return table.rows.length > 0 ? [table] : [];
  }

  private _listOf({ name, attributes, children }: HtmlElement): DescriptionList {
    const items = children.filter((node) => typeof node !== 'string' && node.name === 'li') as HtmlElement[];
    return {
      kind: 'list',
      start: name === 'ol' ? (parseInteger(attributes.start ?? '') ?? 1) : undefined,
      items: items.map((item) => this.read(item.children)),
    };
  }
}

function listOf<T>(item: T | undefined): readonly T[] {
  return item === undefined ? [] : [item];
}

function codeOf(pre: HtmlElement): DescriptionBlock | undefined {
  const source = sourceText(pre);
  // A line feed right behind the tag is there for those who read the markup.
  const [first] = pre.children;
  const code = typeof first === 'string' && first.startsWith('\n') ? source.slice(1) : source;
  return code.trim() === '' ? undefined : { kind: 'code', code, language: codeLanguage(pre) };
}

function sourceText(node: HtmlNode): string {
  if (typeof node === 'string') return node;
  return node.name === 'br' ? '\n' : node.children.map(sourceText).join('');
}

const languageClass = /(?:^|\s)(?:lang(?:uage)?-|brush:\s*)([\w+#-]+)/i;

/** Editors mark the language at the code, at the block around it, or around that. */
function codeLanguage(pre: HtmlElement): string | undefined {
  const candidates = [firstCode(pre), pre, pre.parent];
  return candidates
    .map((element) => {
      const { 'data-language': language, lang, class: classes = '' } = element?.attributes ?? {};
      return (language ?? lang ?? languageClass.exec(classes)?.[1] ?? '').trim();
    })
    .find((language) => language !== '');
}

function firstCode({ children }: HtmlElement): HtmlElement | undefined {
  for (const node of children) {
    if (typeof node === 'string') continue;
    const code = node.name === 'code' ? node : firstCode(node);
    if (code) return code;
  }
  return undefined;
}
