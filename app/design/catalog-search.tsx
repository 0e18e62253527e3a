import styles from './catalog-search.module.css';
import { SearchCircuit } from './search-circuit.tsx';

/** Stands in place of the results while a search is on its way. */
export function ZvCatalogSearch({ text }: { text: string }) {
  return (
    <div className={styles['panel']}>
      <span className={styles['announcement']} role="status">{`در حال جست‌وجو برای ${text}`}</span>
      <div aria-hidden>
        <SearchCircuit />
        <p className={styles['title']}>در حال جست‌وجو</p>
        <p className={styles['text']} dir="auto">
          {text}
        </p>
      </div>
    </div>
  );
}
