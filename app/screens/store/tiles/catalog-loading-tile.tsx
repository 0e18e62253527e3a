/*
 * Draws the placeholder that stands where a product will come, either as a tile of the grid or as
 * a row of the list. The grid form puts its bars into CatalogGridBody, which sets the heights of
 * the bands, while the row form has a layout of its own fed with scaled widths. Both are built
 * from the same small pieces and hidden from screen readers; the optional announcement stands
 * outside the hidden part, so it can be read out.
 */
import type { CSSProperties } from 'react';
import { ZvRaisedSurface } from '../../../design/layout.tsx';
import { ZvImageSkeleton } from '../../../design/loading.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { CatalogGridBody } from './catalog-grid-body.tsx';
import styles from './catalog-loading-tile.module.css';

export interface CatalogLoadingTileProps {
  /** A row of the list, not a tile of the grid. */
  readonly list: boolean;
  readonly photos: boolean;
  /** The first one after the loaded products tells screen readers what goes on. */
  readonly announce: boolean;
  /** Tiles keep a line for the model. */
  readonly models: boolean;
  /**
   * Counts in the row alone, where it adds a second control; the grid form does not use it.
   */
  readonly favorites: boolean;
}

/** Skeleton of a product's tile, in the same measures, so that nothing jumps when the product comes. */
export function CatalogLoadingTile({ list, announce, ...shown }: CatalogLoadingTileProps) {
  return (
    <ZvRaisedSurface className={styles.tile}>
      {announce && (
        <span className={styles.announcement} role="status">
          در حال دریافت محصولات
        </span>
      )}
      <div className={styles.content} aria-hidden>
        {list ? <Row {...shown} /> : <GridBody {...shown} />}
      </div>
    </ZvRaisedSurface>
  );
}

type Shown = Pick<CatalogLoadingTileProps, 'photos' | 'models' | 'favorites'>;

/**
 * CatalogGridBody leaves out the number's band only for undefined, so `false` would keep an empty
 * band of full height; hence the ternary. For the photo and the strip in its place a plain `false`
 * is enough.
 */
function GridBody({ photos, models }: Shown) {
  return (
    <CatalogGridBody
      photo={photos && <ZvImageSkeleton fill />}
      title={<Lines count={3} />}
      number={models ? <Bar width={45} height="var(--text-10)" /> : undefined}
      metadata={
        <div className={styles.metadata}>
          <Stock />
          <ShortLine />
        </div>
      }
      price={<Bar width={72} height="var(--text-14)" />}
      missingPhoto={!photos && <MissingPhoto width={80} height="18px" />}
      purchase={<Purchase />}
      control={<Control />}
    />
  );
}

function Row({ photos, models, favorites }: Shown) {
  // The limits are exclusive: a text of 14 points shown at 18 sets no mark, at 20 'large', at 22
  // 'larger'. 54 and 154 go through the same scaling, so the widths grow with the text.
  const { large, stock, title } = useDeviceSettings(({ scaleText }) => ({
    large: scaleText(14) > 21 ? 'larger' : scaleText(14) > 18 ? 'large' : undefined,
    stock: scaleText(54),
    title: scaleText(154),
  }));
  // One element used twice below, once under the codes and once in the bar; nothing here chooses
  // between the two places.
  const price = <Bar width={72} height="var(--text-14)" />;
  return (
    <div
      className={styles.row}
      data-large={large}
      style={{ '--stock': `${stock}px`, '--title': `${title}px` } as CSSProperties}
    >
      <div className={styles.upper}>
        {photos && (
          <div className={styles.photo}>
            <ZvImageSkeleton fill />
          </div>
        )}
        <div className={styles.texts}>
          <div className={styles.title}>
            <Lines count={2} />
            <Stock />
          </div>
          <div className={styles.codes}>
            {models && <Bar width={86} height="var(--text-11)" />}
            <ShortLine />
          </div>
          <div className={styles.priceBelow}>{price}</div>
        </div>
      </div>
      {!photos && <MissingPhoto width={65} height="22px" />}
      <div className={styles.bar}>
        <div className={classNames(styles.controls, photos && favorites && styles.asWideAsPhoto)}>
          <Control square />
          {favorites && <Control />}
        </div>
        <div className={styles.priceBeside}>{price}</div>
        <Purchase />
      </div>
    </div>
  );
}

/** `width` in hundredths of the room. */
function Bar({ width, height }: { width: number; height: string }) {
  return (
    <div className={styles.bandOfLine}>
      <div className={styles.line} style={{ inlineSize: `${width}%`, blockSize: height }} />
    </div>
  );
}

function MissingPhoto(bar: { width: number; height: string }) {
  return (
    <div className={styles.missingPhoto}>
      <Bar {...bar} />
    </div>
  );
}

function ShortLine() {
  return <Bar width={64} height="var(--text-10)" />;
}

/**
 * The last line is short and those before it take turns: two lines give 96 and 56, three give 96,
 * 81 and 56. The widths are also the keys, so they must differ, which holds up to three lines.
 */
function Lines({ count }: { count: number }) {
  const widths = Array.from({ length: count }, (_, line) =>
    line === count - 1 ? 56 : line % 2 === 0 ? 96 : 81,
  );
  return (
    <div className={styles.lines}>
      {widths.map((width) => (
        <div key={width} className={styles.textLine}>
          <Bar width={width} height="var(--text-10)" />
        </div>
      ))}
    </div>
  );
}

function Stock() {
  // The same measure as the `--stock` that a row hands to its styles, so the two numbers have to
  // change together.
  const inlineSize = useDeviceSettings(({ scaleText }) => scaleText(54));
  return (
    <div style={{ inlineSize }}>
      <Bar width={100} height="var(--text-16)" />
    </div>
  );
}

function Control({ square = false }: { square?: boolean }) {
  return <div className={classNames(styles.control, square && styles.square)} />;
}

function Purchase() {
  return <div className={styles.purchase} />;
}
