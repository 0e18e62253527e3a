import { useEffect, useState } from 'react';
import { SearchCircuit } from './search-circuit.tsx';
import styles from './searching-picture.module.css';

/** A screen reader does not say the search anew with every letter; it does before a quick answer is there. */
const pauseMs = 300;

/** Stands in place of the results while a search is on its way. */
export function ZvCatalogSearch({ text }: { text: string }) {
  const [said, say] = useState<string>();
  useEffect(() => {
    const timer = setTimeout(() => say(text), pauseMs);
    return () => clearTimeout(timer);
  }, [text]);
  return (
    <div className={styles.panel}>
      <span className={styles.announcement} role="status">
        {said !== undefined && `در حال جست‌وجو برای ${said}`}
      </span>
      <div aria-hidden>
        <SearchCircuit />
        <p className={styles.title}>در حال جست‌وجو</p>
        <p className={styles.text} dir="auto">
          {text}
        </p>
      </div>
    </div>
  );
}
