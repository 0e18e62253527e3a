import type { CSSProperties } from 'react';
import { useScaledText } from '../../../toolkit/device.tsx';
import type { TableCell, DescriptionTable as TableContent } from '../description-table.ts';
import styles from './description-table.module.css';
import { RichWords } from './rich-words.tsx';

/** A table that is moved sideways where its columns find no room. */
export function DescriptionTable({ table: { caption, columns, rows } }: { table: TableContent }) {
  const leastColumn = useScaledText(16) / 16 > 1.5 ? 200 : 145;
  return (
    <div className={styles.block}>
      {caption !== '' && <div className={styles.caption}>{caption}</div>}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div
        role="group"
        aria-label={caption || 'جدول'}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled with the keyboard too
        tabIndex={0}
        className={styles.frame}
      >
        <table className={styles.table} style={{ '--least': `${columns * leastColumn}px` } as CSSProperties}>
          <tbody>
            {rows.map((row, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a row is known by its place alone
              <tr key={place} className={styles.row}>
                {row.map((cell, column) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: so is a cell
                  <Cell key={column} cell={cell} />
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </div>
  );
}

function Cell({ cell: { isHeading, text, columns, rows } }: { cell: TableCell }) {
  const Element = isHeading ? 'th' : 'td';
  return (
    <Element colSpan={columns} rowSpan={rows} className={styles.cell}>
      {text && (
        <div dir={text.direction} className={styles.text}>
          <RichWords parts={text.parts} />
        </div>
      )}
    </Element>
  );
}
