import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Checkbox } from '../../../toolkit/controls/checkbox.tsx';
import { widthOfLabel } from '../../../toolkit/controls/width-of-label.ts';
import { shrunkText, type TileRoom } from './tile-room.ts';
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
    // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox has a name of its own
    <label className={styles.box}>
      <Checkbox aria-label={`انتخاب ${product.name}`} checked={selected} onChange={onChange} />
    </label>
  );
}

/** Icon, gaps and edges of the button, in sizes of its text and in points. */
const iconWidth = 1.8;
const buttonEdges = 10;

/** Takes the place of the buy button while the shopper ticks products. */
export function TileSelect({
  room,
  width,
  selected,
  onPress,
}: {
  room: TileRoom;
  width: number;
  selected: boolean;
  onPress: () => void;
}) {
  const ticked = 'انتخاب شد';
  // Both words are as large as the longer one may be.
  const ems = widthOfLabel(ticked) + iconWidth;
  return (
    <Button
      variant="text"
      icon={selected ? 'check' : 'checklist'}
      className={styles.select}
      style={{ fontSize: shrunkText(room, { points: 14, ems, width: width - buttonEdges }) }}
      onClick={onPress}
    >
      {selected ? ticked : 'انتخاب'}
    </Button>
  );
}
