import type { ComponentType, ReactNode } from 'react';
import styles from './showcase.module.css';

/** One family of pieces, in a file of its own. To add one, write the file and name it in `sections.tsx`. */
export interface GallerySection {
  /** Its name in the page's address. */
  readonly id: string;
  readonly title: string;
  readonly view: ComponentType;
}

/** A piece with a line that says what it is; `row` puts its states side by side. */
export function Specimen({
  title,
  row = false,
  children,
}: {
  title: string;
  row?: boolean;
  children: ReactNode;
}) {
  return (
    <section className={styles.specimen}>
      <h2 className={styles.caption}>{title}</h2>
      <div className={styles[row ? 'row' : 'column']}>{children}</div>
    </section>
  );
}
