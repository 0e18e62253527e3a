import type { ReactNode } from 'react';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import styles from './catalog-grid-body.module.css';
import { CatalogTileMetrics } from './catalog-tile-metrics.ts';

interface GridBodyParts {
  /** Takes the height that the rest leaves. */
  photo?: ReactNode;
  title: ReactNode;
  number?: ReactNode;
  metadata: ReactNode;
  price: ReactNode;
  /** A strip in place of the photo. */
  missingPhoto?: ReactNode;
  purchase: ReactNode;
  control: ReactNode;
  metadataKey?: string;
  priceKey?: string;
}

/** Content of a tile in the product grid, in bands whose heights are known beforehand. */
export function CatalogGridBody(parts: GridBodyParts) {
  return gridBody(
    useDeviceSettings((settings) => settings.scaleText),
    parts,
  );
}

/** The same for who knows the size in which a text of so many points is shown. */
export function gridBody(
  scaler: (points: number) => number,
  {
    photo,
    title,
    number,
    metadata,
    price,
    missingPhoto,
    purchase,
    control,
    metadataKey,
    priceKey,
  }: GridBodyParts,
): ReactNode {
  return (
    <div className={styles.body}>
      {photo && <div className={styles.photo}>{photo}</div>}
      <div className={styles.texts}>
        <div style={{ blockSize: CatalogTileMetrics.titleHeight(scaler) }}>{title}</div>
        {number !== undefined && (
          <div className={styles.number} style={{ blockSize: CatalogTileMetrics.modelHeight(scaler) }}>
            {number}
          </div>
        )}
        <div
          className={styles.band}
          style={{ blockSize: CatalogTileMetrics.codeHeight(scaler) }}
          data-key={metadataKey}
        >
          {metadata}
        </div>
        <div
          className={styles.band}
          style={{ blockSize: CatalogTileMetrics.priceHeight(scaler) }}
          data-key={priceKey}
        >
          {price}
        </div>
      </div>
      {missingPhoto && <div style={{ blockSize: scaler(14) > 21 ? undefined : 48 }}>{missingPhoto}</div>}
      <div className={styles.bar}>
        <div className={styles.purchase}>{purchase}</div>
        {control}
      </div>
    </div>
  );
}
