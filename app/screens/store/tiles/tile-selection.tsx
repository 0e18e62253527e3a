import type { CSSProperties } from 'react';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Checkbox } from '../../../toolkit/controls/checkbox.tsx';
import { widthOfLabel } from '../../../toolkit/controls/width-of-label.ts';
import styles from './tile-selection.module.css';

/** Ticks a product. */
export function TileCheckbox({
  product,
  selected,
  onChange,
}: {
  product: Product;
  selected: boolean;
  onChange: () => void;
}) {
  return (
    <div className={styles.box}>
      <Checkbox aria-label={`انتخاب ${product.name}`} checked={selected} onChange={onChange} />
    </div>
  );
}

/** Takes the place of the buy button while the shopper ticks products. */
export function TileSelect({ selected, onPress }: { selected: boolean; onPress: () => void }) {
  const label = selected ? 'انتخاب شد' : 'انتخاب';
  return (
    <div className={styles.room}>
      <Button
        variant="text"
        icon={selected ? 'check' : 'checklist'}
        className={styles.select}
        style={{ '--label': widthOfLabel(label) } as CSSProperties}
        onClick={onPress}
      >
        {label}
      </Button>
    </div>
  );
}
