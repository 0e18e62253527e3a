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

/**
 * Reads an HTML table; one without cells has no rows. A table within a cell belongs to that cell. Nothing for one
 * that has more places than `mostPlaces`: wide cells, tall ones and uneven rows make them out of a few words.
 */
export function readTable(
  table: HtmlElement,
  links: LinkRules,
  mostPlaces: number,
): DescriptionTable | undefined {
  const rows = ownElements(table, 'tr')
    .map((row) => row.children.filter((node) => typeof node !== 'string' && /^t[dh]$/.test(node.name)))
    .filter((cells) => cells.length > 0) as HtmlElement[][];
  // A cell that claims more columns than any row has cells would only make room for nothing.
  const mostCells = Math.max(...rows.map((cells) => cells.length));
  /** For each column, in how many rows from here on a cell has taken it. */
  const taken: number[] = [];
  const drawn: { row: TableCell[]; filled: number }[] = [];
  for (const [place, cells] of rows.entries()) {
    const row: TableCell[] = [];
    let column = 0;
    for (const cell of cells) {
      while ((taken[column] ?? 0) > 0) column++;
      const span = Math.min(spanOf(cell.attributes.colspan), mostCells);
      const height = Math.min(spanOf(cell.attributes.rowspan), rows.length - place);
      const end = column + span;
      if (end * rows.length > mostPlaces) return undefined;
      for (; column < end; column++) taken[column] = height;
      const text = richText(cell.children, links);
      row.push({ isHeading: cell.name === 'th', text, columns: span, rows: height });
    }
    drawn.push({ row, filled: taken.filter((left) => left > 0).length });
    for (const [at, left] of taken.entries()) taken[at] = Math.max(0, left - 1);
  }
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
