import styles from './catalog-search.module.css';

/** Stands in place of the results while a search is on its way. */
export function ZvCatalogSearch({ text }: { text: string }) {
  return (
    <div className={styles['panel']} role="status" aria-label={`در حال جست‌وجو برای ${text}`}>
      <div aria-hidden>
        <p className={styles['title']}>در حال جست‌وجو</p>
        <p className={styles['text']}>{text}</p>
      </div>
    </div>
  );
}
