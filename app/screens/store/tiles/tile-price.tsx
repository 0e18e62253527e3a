import { tomanSign } from '../../../design/text/toman-sign.ts';
import type { Product } from '../../../domain/product.ts';
import { widthOfLabel } from '../../../toolkit/controls/width-of-label.ts';
import styles from './tile-price.module.css';
import { shrunkText, type TileRoom } from './tile-room.ts';

/** The currency's sign and the space before it, in sizes of the text. */
const unitWidth = 1.7;

function TomanSign() {
  return (
    <svg aria-hidden="true" className={styles.unit} viewBox={`0 0 ${tomanSign.width} ${tomanSign.height}`}>
      <path d={tomanSign.path} />
    </svg>
  );
}

const toman = <TomanSign />;

/** Price on a tile, in one line. Nothing for a product that is sold out. */
export function tilePrice({
  product,
  room,
  width = room.width,
}: {
  product: Product;
  room: TileRoom;
  /** Of the line; otherwise all of the `room`. */
  width?: number;
}) {
  const { inStock, price, currency, currencyLabel, type } = product;
  if (!inStock) return null;
  if (price === undefined) {
    return (
      <span className={styles.unpriced}>
        {type === 'variable' ? 'قیمت با انتخاب مدل' : 'قیمت اعلام نشده'}
      </span>
    );
  }
  const money = product.money(price);
  const number = money.slice(0, money.length - currencyLabel.length).trim();
  const starting = product.hasStartingPrice ? 'از ' : '';
  const ems = widthOfLabel(starting + number) + unitWidth;
  return (
    <span
      role="img"
      aria-label={product.formattedPrice}
      className={styles.price}
      style={{ fontSize: shrunkText(room, { points: 15, ems, width }) }}
    >
      {`${starting}\u2066${number}\u2069`}
      {currency === 'IRT' ? toman : <span className={styles.currency}>{currencyLabel}</span>}
    </span>
  );
}
