/*
 * Lists the codes of a product under a search field and lets the shopper choose the model behind
 * one. Opening it asks the hub to prepare the models, but the rows are drawn from what the hub
 * holds and not from the result of that request. The codes known beforehand stand until all models
 * are ready, and those whose model is already there can be chosen meanwhile. An attempt that ends
 * with the models not ready leaves a button for another.
 */
import { useEffect, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { SearchField } from '../../../toolkit/controls/search-field.tsx';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { codeChoices, matchesSearch } from './code-choice.ts';
import styles from './code-choices.module.css';
import { ProductModelOption } from './product-model-option.tsx';

/** All codes of a product with their models, which are read when the list opens. */
export function CodeChoices({
  label,
  product,
  codes,
  onSelect,
}: {
  label: string;
  product: Product;
  /** Those that are known beforehand. */
  codes: readonly string[];
  onSelect: (model: Product) => void;
}) {
  const hub = useAppState();
  const [query, setQuery] = useState('');
  // `number` only tells attempts apart: raising it runs the effect again. It begins as running, so
  // that the first render does not already offer a retry.
  const [preparation, setPreparation] = useState({ number: 1, isRunning: true });
  const { number, isRunning } = preparation;
  useEffect(() => {
    // Cleared when the list closes or the effect runs anew. A late end would otherwise put its own
    // older `number` back.
    let isWanted = true;
    // Success and failure end an attempt alike.
    const ended = () => {
      if (isWanted) setPreparation({ number, isRunning: false });
    };
    // Whether the models are there now, the hub itself tells.
    hub.prepareCardModels(product).then(ended, ended);
    return () => {
      isWanted = false;
    };
  }, [hub, product, number]);
  // The value is not used here; the call makes the list render again when models arrive, as
  // `codeChoices` reads them from the hub itself. Waiting for `modelsReady` alone would leave rows
  // without the models that came early.
  useHub((hub) => hub.modelsFor(product.id));
  const isReady = useHub((hub) => hub.modelsReady(product.id));
  // An empty query is contained in every text and so keeps all choices.
  const choices = codeChoices(product, hub, codes).filter((choice) => matchesSearch(choice, query));
  // The hub is asked at the moment of the press, since the product or the model may have been
  // removed while the list stood open. Such a press does nothing.
  const choose = (model: Product) => {
    if (!hub.productRemoved(product.id) && !hub.productRemoved(model.id)) onSelect(model);
  };
  // The progress bar and the retry button exclude each other: one needs a running attempt, the
  // other an ended one. The note that nothing was found also waits for the end, and a search
  // without a match brings it up too.
  return (
    <div className={styles.choices}>
      <SearchField hint="جستجوی مدل یا کد کالا" value={query} onChange={setQuery} />
      {isRunning && !isReady && <LinearProgress className={styles.progress ?? ''} />}
      <div className={styles.list}>
        <LazyScroller>
          <LazyList
            items={choices}
            keyOf={({ code }) => code}
            estimate={118}
            gap={8}
            label={label}
            tile={({ code, model }) =>
              model ? (
                <div data-key={`sku-choice-${model.id}`}>
                  <ProductModelOption
                    product={product}
                    model={model}
                    selected={model.id === product.matchedVariationId}
                    onChoose={choose}
                  />
                </div>
              ) : (
                <div className={styles.code}>
                  <ZvSku code={code} />
                </div>
              )
            }
          />
          {choices.length === 0 && !isRunning && <p className={styles.nothing}>مدلی پیدا نشد</p>}
          {!isRunning && !isReady && (
            <Button
              variant="text"
              icon="refresh"
              onClick={() => setPreparation({ number: number + 1, isRunning: true })}
            >
              دریافت مشخصات مدل‌ها
            </Button>
          )}
        </LazyScroller>
      </div>
    </div>
  );
}
