import { useEffect, useState } from 'react';
import type { AppState } from '../../../app-state/app-state.ts';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { SearchField } from '../../../toolkit/controls/search-field.tsx';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { showPopup } from '../../../toolkit/overlays/show.tsx';
import { tooltip } from '../../../toolkit/overlays/tooltip.tsx';
import { useRootPageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import styles from './product-code-control.module.css';
import { codeChoices, codesFor, matchesSearch } from './product-codes.ts';
import { ProductModelOption } from './product-model-option.tsx';

const label = 'مدل و کد کالا';

interface ProductCodeControlProps {
  /** Tiles give it still; nobody reads it. */
  readonly state?: AppState;
  readonly product: Product;
  /** The shopper has chosen a model by its code. */
  readonly onOpen: (model: Product) => void;
}

/** The item code of a product; one with models offers theirs too. */
export function ProductCodeControl(props: ProductCodeControlProps) {
  const hub = useAppState();
  const { product } = props;
  if (product.type === 'variable') return <FamilyCodes {...props} />;
  // Without models the code never changes.
  return <Codes {...props} codes={codesFor(product, hub)} />;
}

function FamilyCodes(props: ProductCodeControlProps) {
  const codes = useHub((hub) => codesFor(props.product, hub));
  return <Codes {...props} codes={codes} />;
}

function Codes({ product, codes, onOpen }: ProductCodeControlProps & { readonly codes: readonly string[] }) {
  const stack = useRootPageStack();
  const [first, second] = codes;
  if (first === undefined) return null;
  const open = async (anchor: HTMLElement) => {
    const model = await showPopup<Product>(stack, {
      anchor,
      label,
      view: (route) => <CodeChoices {...{ product, codes }} onSelect={(choice) => route.close(choice)} />,
    });
    if (model) onOpen(model);
  };
  return (
    <span className={styles.picker} data-key={second === undefined ? undefined : `sku-picker-${product.id}`}>
      <ZvSku code={first} data-key={`product-sku-${product.id}`} />
      {second !== undefined && (
        <button
          type="button"
          {...tooltip(label)}
          aria-haspopup="dialog"
          className={styles.open}
          data-key={`sku-open-${product.id}`}
          onClick={(event) => void open(event.currentTarget)}
        >
          <Icon name="keyboard_arrow_down" size={20} />
        </button>
      )}
    </span>
  );
}

/** All codes of a product with their models, which are read when the list opens. */
function CodeChoices({
  product,
  codes,
  onSelect,
}: {
  product: Product;
  /** Those that are known beforehand. */
  codes: readonly string[];
  onSelect: (model: Product) => void;
}) {
  const hub = useAppState();
  const [query, setQuery] = useState('');
  const [preparation, setPreparation] = useState({ number: 1, isRunning: true });
  const { number, isRunning } = preparation;
  useEffect(() => {
    let isWanted = true;
    const ended = () => {
      if (isWanted) setPreparation({ number, isRunning: false });
    };
    // Whether the models are there now, the hub itself tells.
    hub.prepareCardModels(product).then(ended, ended);
    return () => {
      isWanted = false;
    };
  }, [hub, product, number]);
  useHub((state) => state.modelsFor(product.id));
  const isReady = useHub((state) => state.modelsReady(product.id));
  const choices = codeChoices(product, hub, codes).filter((choice) => matchesSearch(choice, query));
  const choose = (model: Product) => {
    if (!hub.productRemoved(product.id) && !hub.productRemoved(model.id)) onSelect(model);
  };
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
                    reconnections={hub.reconnectRevision}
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
