/*
 * Shows a family's models as one field that opens a popup list, and reports the choice to its
 * owner by id. The owner holds the selection and the state of loading; the picker works out the
 * chosen model anew from `selected` on each render. A choice travels from a tile through the
 * closing popup to the field, which alone calls `onChanged` with an id, while the button for
 * clearing calls it with `undefined`.
 */
import { type Ref, useLayoutEffect, useMemo, useState } from 'react';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { showPopup } from '../../../toolkit/overlays/popup.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { modelName } from './model-name.ts';
import { ProductModelOption } from './product-model-option.tsx';
import styles from './product-model-picker.module.css';

export interface ProductModelPickerProps {
  /** The family. */
  readonly product: Product;
  /**
   * In any order: the picker sorts a copy by id.
   */
  readonly models: readonly Product[];
  /** The id of the chosen model. */
  readonly selected: number | undefined;
  /** `models` are all that there are. */
  readonly ready: boolean;
  /** They could not be read. */
  readonly failed: boolean;
  /**
   * Gets `undefined` when the shopper clears the choice.
   */
  readonly onChanged: (modelId: number | undefined) => void;
  readonly onRetry: () => void;
  readonly ref?: Ref<HTMLElement>;
}

const hint = 'مدل مورد نظر';

/** Where the shopper chooses one of a family's models. */
export function ProductModelPicker({
  product,
  models,
  selected,
  ready,
  failed,
  onChanged,
  onRetry,
  ref,
}: ProductModelPickerProps) {
  // Until the models are all there, the family's own count stands in. With 3 of 12 models read and
  // `ready` false, the header says 12; an undefined or zero count is not shown.
  const count = ready ? models.length : product.variationCount;
  // An id that is not among `models` gives no chosen model, so the field shows its hint and the
  // button for clearing stays away.
  const chosen = models.find(({ id }) => id === selected);
  // `toSorted` leaves the owner's array untouched, and the memo keeps the same sorted array until
  // `models` itself changes.
  const sorted = useMemo(() => models.toSorted((a, b) => a.id - b.id), [models]);
  // The order of the cases matters: models that are already there stay usable even if the rest
  // failed or is still loading. Without any, a failure comes before progress, and progress shows
  // unless the count is known to be 0.
  return (
    <section ref={ref} className={styles.picker} aria-label="انتخاب مدل">
      <div className={styles.header}>
        <Icon name="tune" size={20} className={styles.icon ?? ''} />
        <h2 className={styles.title}>انتخاب مدل</h2>
        {count !== undefined && count > 0 && (
          <span className={styles.count}>{persianDecimal(count)} مدل</span>
        )}
      </div>
      {sorted.length > 0 ? (
        <>
          <Field {...{ product, chosen, onChanged }} models={sorted} />
          {chosen && (
            <Button
              variant="text"
              icon={<Icon name="close" size={18} />}
              className={styles.clear}
              onClick={() => onChanged(undefined)}
            >
              پاک کردن انتخاب
            </Button>
          )}
        </>
      ) : failed ? (
        <div className={styles.failure}>
          دریافت گزینه‌ها انجام نشد.
          <Button variant="text" icon="refresh" onClick={onRetry}>
            تلاش دوباره
          </Button>
        </div>
      ) : !ready && count !== 0 ? (
        <LinearProgress label="دریافت گزینه‌ها" className={styles.progress ?? ''} />
      ) : (
        <p className={styles.nothing}>در حال حاضر گزینه‌ای برای این کالا وجود ندارد.</p>
      )}
    </section>
  );
}

type FieldProps = Pick<ProductModelPickerProps, 'product' | 'models' | 'onChanged'> & {
  readonly chosen: Product | undefined;
};

/**
 * `onChanged` is taken out of the props, so that the rest can be handed to `Options` as it is.
 */
function Field({ onChanged, ...shown }: FieldProps) {
  const { product, chosen } = shown;
  const stack = usePageStack();
  // The button pressed is both the anchor of the popup and the measure of its width.
  const open = async (anchor: HTMLElement) => {
    const model = await showPopup<Product>(stack, {
      anchor,
      label: hint,
      view: (route) => (
        <Options {...shown} width={anchor.offsetWidth} onChoose={(option) => route.close(option)} />
      ),
    });
    // A popup that ends without a model leaves the earlier choice as it was.
    if (model) onChanged(model.id);
  };
  return (
    <button
      type="button"
      className={styles.field}
      data-key="product-model-select"
      aria-haspopup="dialog"
      aria-label={chosen && `${hint}، ${modelName(product, chosen)}`}
      onClick={(event) => void open(event.currentTarget)}
    >
      {chosen ? (
        <ZvProductName text={modelName(product, chosen)} maxLines={2} className={styles.chosen} />
      ) : (
        <span className={styles.hint}>{hint}</span>
      )}
      <Icon name="keyboard_arrow_down" />
    </button>
  );
}

function Options({
  product,
  models,
  chosen,
  width,
  onChoose,
}: Omit<FieldProps, 'onChanged'> & { width: number; onChoose: (model: Product) => void }) {
  // Made by an initialiser, so one position lasts as long as the popup's content instead of being
  // replaced on each render.
  const [list] = useState(() => new ListPosition());
  // Runs before the browser paints, so the list appears with the chosen model already centred.
  // `void` keeps the result of the scroll from being returned to React, which would take it for a
  // cleanup.
  useLayoutEffect(
    () => void (chosen && list.scrollToKey(chosen.id, { animate: 0, align: 'center' })),
    [list, chosen],
  );
  return (
    <div className={styles.options} style={{ inlineSize: width }}>
      <LazyScroller position={list}>
        <div className={styles.list}>
          <LazyList
            items={models}
            keyOf={({ id }) => id}
            estimate={118}
            gap={8}
            label={hint}
            tile={(model) => (
              <ProductModelOption
                product={product}
                model={model}
                selected={model === chosen}
                onChoose={onChoose}
              />
            )}
          />
        </div>
      </LazyScroller>
    </div>
  );
}
