import { Parser } from 'htmlparser2';

export interface HtmlElement {
  /** In lower case; empty for the root. */
  readonly name: string;
  readonly attributes: Readonly<Record<string, string>>;
  readonly parent: HtmlElement | undefined;
  readonly children: HtmlNode[];
}

/** An element, or a text with its references decoded. */
export type HtmlNode = HtmlElement | string;

/** How deep elements may lie in each other. Below, only their text is kept, so that nobody need fear a deep tree. */
const deepest = 64;

/** So much is read, in elements: more would have the page stand still while it is drawn. Three dots tell of the rest. */
const longest = 10_000;
/** A link takes as long as so many other elements. */
const linkCost = 20;
/** So many letters take as long as an element. */
const lettersInElement = 20;

/** Left out with everything inside. */
const dropped = new Set([
  'img',
  'svg',
  'canvas',
  'video',
  'script',
  'style',
  'iframe',
  'object',
  'embed',
  'form',
  'input',
  'button',
  'textarea',
  'select',
  'option',
  'noscript',
  'audio',
]);
/** Cells share a line. */
const cells = new Set(['td', 'th']);
/** What begins on a line of its own wherever it stands. */
const lines = new Set(
  `p div section article main h1 h2 h3 h4 h5 h6 ul ol li table caption tr pre blockquote hr figure figcaption
  address aside center dd details dl dt fieldset footer header legend nav summary`.split(/\s+/),
);

/** What keeps an element apart from the text beside it, when both are written into the same lines. */
export function gapAround(name: string): 'line' | 'space' | undefined {
  return lines.has(name) ? 'line' : cells.has(name) ? 'space' : undefined;
}

/** Elements that end one of their own kind which was left open, and where the search for it ends. */
const successors: Readonly<Record<string, { ends: readonly string[]; within: readonly string[] }>> = {
  td: { ends: ['td', 'th'], within: ['tr', 'table'] },
  th: { ends: ['td', 'th'], within: ['tr', 'table'] },
  tr: { ends: ['tr'], within: ['table'] },
  li: { ends: ['li'], within: ['ul', 'ol', 'table'] },
};

interface OpenElement extends HtmlElement {
  readonly depth: number;
}

/** Parses an HTML fragment leniently, without what has no place in a text: scripts, forms, embedded pages. */
export function readHtml(html: string): HtmlElement {
  const root: OpenElement = { name: '', attributes: {}, parent: undefined, children: [], depth: 0 };
  // What lies too deep has the place of the element that holds its text.
  const open = [root];
  let droppedDepth = 0;
  let length = 0;
  const addText = (text: string) => {
    const { children } = open.at(-1) ?? root;
    const last = children.length - 1;
    const before = children[last];
    if (typeof before === 'string') children[last] = before + text;
    else children.push(text);
  };
  const parser = new Parser({
    onopentag(name, attributes) {
      if (droppedDepth > 0 || dropped.has(name)) {
        droppedDepth++;
        return;
      }
      const parent = parentOf(name, open.at(-1) ?? root);
      if (parent.depth === deepest) {
        if (gapAround(name) || name === 'br') addText('\n');
        open.push(parent);
        return;
      }
      length += name === 'a' ? linkCost : 1;
      if (length > longest) {
        droppedDepth++;
        return;
      }
      const element = { name, attributes, parent, children: [], depth: parent.depth + 1 };
      parent.children.push(element);
      open.push(element);
    },
    ontext(text) {
      if (droppedDepth > 0 || length > longest) return;
      addText(text.slice(0, (longest - length) * lettersInElement));
      length += text.length / lettersInElement;
    },
    onclosetag(name) {
      if (droppedDepth > 0) {
        droppedDepth--;
        return;
      }
      const element = open.pop();
      if (element?.depth === deepest && element === open.at(-1) && gapAround(name)) addText('\n');
    },
  });
  parser.end(html.replace(/\r\n?/g, '\n'));
  if (length > longest) root.children.push('…');
  return root;
}

function parentOf(name: string, present: OpenElement): OpenElement {
  const rule = successors[name];
  for (let element: HtmlElement | undefined = rule && present; element; element = element.parent) {
    if (rule?.within.includes(element.name)) break;
    if (rule?.ends.includes(element.name)) return element.parent as OpenElement;
  }
  return present;
}

/** The text content; what would stand on lines of its own is kept apart by white space. */
export function textOf(nodes: readonly HtmlNode[]): string {
  return nodes
    .map((node) => {
      if (typeof node === 'string') return node;
      if (node.name === 'br') return '\n';
      const gap = gapAround(node.name) ? '\n' : '';
      return gap + textOf(node.children) + gap;
    })
    .join('');
}
