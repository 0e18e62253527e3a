/*
 * Draws one model as a tile with a photo or a placeholder, a name, and whichever of summary, code,
 * condition and price the model has. The name is a real button, which gives the keyboard something
 * to press, while the choice itself is handled on the outer element that clicks bubble up to. The
 * tile keeps no state: whether it is selected comes in from the parent, and a choice goes back
 * through `onChoose`.
 */
import { memo } from 'react';
import { ZvMissingPhotoMark } from '../../../design/photos/missing/missing-photo-mark.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { ZvConditionBadge } from '../../../design/product/condition-badge.tsx';
import { ZvPrice } from '../../../design/product/price.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import { ZvStockBadge } from '../../../design/product/stock-badge.tsx';
import type { Product } from '../../../domain/product.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { meansObject, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { modelName } from './model-name.ts';
import styles from './product-model-option.module.css';

const photoSize = 62;

/** One model of a family, to be chosen by a touch anywhere but on its code, which copies itself. */
export const ProductModelOption = memo(function ProductModelOption({
  product,
  model,
  selected,
  onChoose,
}: {
  /** The family. */
  product: Product;
  model: Product;
  selected: boolean;
  onChoose: (model: Product) => void;
}) {
  const label = modelName(product, model);
  // Trimmed first, so that a summary of blanks counts as none. It is also dropped when it equals
  // the label or the model's full name, since the tile would then show the same words twice.
  const summary = model.summary.trim();
  const code = model.sku.trim();
  const { condition } = model;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside stands for the whole
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard presses the button inside
    <div
      className={styles.option}
      data-key={`model-option-${model.id}`}
      data-selected={selected || undefined}
      onClick={(event) => {
        // Clicks from anywhere in the tile arrive here, those on the name button included, so each
        // has to pass `meansObject` before it counts as a choice.
        if (meansObject(event)) onChoose(model);
      }}
    >
      <div className={styles.photo}>
        {model.cardImage ? (
          <ZvProductCardImage product={model} maxWidth={photoSize} maxHeight={photoSize} radius={12} />
        ) : (
          <ZvMissingPhotoMark size={34} />
        )}
      </div>
      <div className={styles.texts}>
        <button
          type="button"
          {...objectButton}
          aria-pressed={selected}
          data-autofocus={selected || undefined}
          className={styles.name}
        >
          <ZvProductName text={label} className={styles.label} />
          {selected && <Icon name="check_circle" size={19} />}
        </button>
        {summary !== '' && summary !== label && summary !== model.name && (
          <ZvProductName text={summary} maxLines={2} className={styles.summary} />
        )}
        {code !== '' && <ZvSku code={code} />}
        <div className={styles.facts}>
          <ZvStockBadge product={model} compact />
          {condition && <ZvConditionBadge condition={condition} compact />}
          {model.price !== undefined && <ZvPrice product={model} />}
        </div>
      </div>
    </div>
  );
});
