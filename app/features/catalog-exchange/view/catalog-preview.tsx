/*
 * Shows a catalog as a read-only list that can be searched by typing. The typed text changes at
 * once, while the rows follow after a short rest. The count, the list and the notice for no hits
 * are all drawn from the same rows, so they agree with each other even while a search is still
 * due.
 */
import { useEffect, useState } from 'react';
import { type Clock, systemClock } from '../../../base/clock.ts';
import type { PortableCatalog } from '../../../domain/portable-catalog.ts';
import type { PortableProduct } from '../../../domain/portable-product.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import styles from './catalog-preview.module.css';

/**
 * Each change of the text starts the wait anew: keys 100 ms apart lead to one search, 150 ms after
 * the last.
 */
const quietMs = 150;

/** What another device has handed over, to read and to search. */
export function ZvCatalogPreview({
  catalog,
  clock = systemClock,
}: {
  catalog: PortableCatalog;
  clock?: Clock;
}) {
  const [text, setText] = useState('');
  // Starts with the full list, so the first drawing need not wait for the timer.
  const [rows, setRows] = useState(catalog.rows);
  const [position] = useState(() => new ListPosition());
  useEffect(() => {
    const timer = clock.after(quietMs, () => setRows(catalog.search(text)));
    // Cancels the waiting search when the text changes or the page goes, so an outdated one cannot
    // replace newer rows.
    return () => timer.cancel();
  }, [catalog, clock, text]);
  return (
    <div className={styles.page}>
      <AppBar title="فهرست دریافتی" />
      <div className={styles.head}>
        <TextField
          label="جستجوی نام یا کد کالا"
          type="search"
          prefix="search"
          enterKeyHint="search"
          maxLength={100}
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          value={text}
          onChange={setText}
          onSubmit={dropFocus}
        />
        <p className={styles.count} role="status">
          {`${rows.length} مورد  ·  فقط خواندنی  ·  منبع تأیید نشده`}
        </p>
      </div>
      {rows.length === 0 ? (
        <p className={styles.empty}>کالایی پیدا نشد</p>
      ) : (
        <LazyScroller position={position} label="فهرست دریافتی" className={styles.rows ?? ''}>
          <LazyList items={rows} keyOf={idOf} tile={drawRow} estimate={72} />
        </LazyScroller>
      )}
    </div>
  );
}

function idOf({ id }: PortableProduct): number {
  return id;
}

/**
 * U+2066 and U+2069 isolate the code, so that a Latin one such as K-47999 keeps its left-to-right
 * order within Persian text. A product with an empty code shows its id alone.
 */
function drawRow({ id, code, name }: PortableProduct) {
  return (
    <div className={styles.row}>
      <span className={styles.name}>{name}</span>
      <span className={styles.codes}>
        {code === '' ? `شناسهٔ کالا ${id}` : `کد کالا  \u2066${code}\u2069  ·  شناسهٔ ${id}`}
      </span>
    </div>
  );
}
