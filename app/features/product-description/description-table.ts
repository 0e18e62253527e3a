import { parseInteger } from '../../base/json.ts';
import { type HtmlElement, type HtmlNode, textOf } from './html-tree.ts';
import { type LinkRules, type RichText, richText } from './rich-text.ts';

export interface TableCell {
  readonly isHeading: boolean;
  /** Nothing for an empty cell. */
  readonly text: RichText | undefined;
  readonly columns: number;
  readonly rows: number;
}

export interface DescriptionTable {
  readonly kind: 'table';
  /** May be empty. */
  readonly caption: string;
  readonly columns: number;
  /** Each row fills all columns. */
  readonly rows: readonly (readonly TableCell[])[];
}

/** Reads an HTML table; nothing for one without cells. A table within a cell belongs to that cell. */
export function readTable(table: HtmlElement, links: LinkRules): DescriptionTable | undefined {
  const rows = ownElements(table, 'tr')
    .map((row) => row.children.filter((node) => typeof node !== 'string' && /^t[dh]$/.test(node.name)))
    .filter((cells) => cells.length > 0) as HtmlElement[][];
  if (rows.length === 0) return undefined;
  // A cell that claims more columns than any row has cells would only make room for nothing.
  const mostCells = Math.max(...rows.map((cells) => cells.length));
  /** For each column, in how many rows from here on a cell has taken it. */
  const taken: number[] = [];
  const drawn = rows.map((cells, place) => {
    let column = 0;
    const row = cells.map((cell) => {
      while ((taken[column] ?? 0) > 0) column++;
      const span = Math.min(spanOf(cell.attributes.colspan), mostCells);
      const height = Math.min(spanOf(cell.attributes.rowspan), rows.length - place);
      for (const end = column + span; column < end; column++) taken[column] = height;
      return {
        isHeading: cell.name === 'th',
        text: richText(cell.children, links),
        columns: span,
        rows: height,
      };
    });
    const filled = taken.filter((left) => left > 0).length;
    for (const [at, left] of taken.entries()) taken[at] = Math.max(0, left - 1);
    return { row, filled };
  });
  const columns = taken.length;
  return {
    kind: 'table',
    caption: textOf(ownElements(table, 'caption').slice(0, 1)).trim(),
    columns,
    rows: drawn.map(({ row, filled }) => [...row, ...emptyCells(columns - filled)]),
  };
}

function emptyCells(count: number): TableCell[] {
  return Array.from({ length: count }, () => ({ isHeading: false, text: undefined, columns: 1, rows: 1 }));
}

function spanOf(written: string | undefined): number {
  return Math.max(1, parseInteger(written ?? '') ?? 1);
}

/** The elements of a name that belong to this table and not to one inside it, in order. */
function ownElements(within: HtmlElement, name: string): HtmlElement[] {
  const isElement = (node: HtmlNode): node is HtmlElement => typeof node !== 'string';
  return within.children
    .filter(isElement)
    .flatMap((element) =>
      element.name === name ? [element] : element.name === 'table' ? [] : ownElements(element, name),
    );
}
