/*
 * Draws one swatch per entry of `iconNames`, so a new name there shows up here by itself; `bdi`
 * keeps each name left to right within the Persian page.
 */
import { Icon } from '../toolkit/controls/icon.tsx';
import { iconNames } from '../toolkit/controls/icon-names.ts';
import { Specimen } from './section.tsx';
import styles from './showcase.module.css';

export function IconsSection() {
  return (
    <Specimen title="همهٔ آیکن‌ها">
      <div className={styles.swatches}>
        {iconNames.map((name) => (
          <div key={name} className={styles.swatch} style={{ gap: 8, alignItems: 'center' }}>
            <Icon name={name} />
            <bdi dir="ltr">{name}</bdi>
          </div>
        ))}
      </div>
    </Specimen>
  );
}
