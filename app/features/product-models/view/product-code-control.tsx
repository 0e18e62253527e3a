/*
 * Shows the first code of a product and, where there are more, a button that opens the list of
 * them all. `codesFor` decides the codes and their order; the model chosen in the popup comes back
 * as its result and is passed on to `onOpen`. The choice itself, with its search and loading, is
 * left to the list.
 */
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import type { Product } from '../../../domain/product.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { showPopup } from '../../../toolkit/overlays/show.tsx';
import { tooltip } from '../../../toolkit/overlays/tooltip.ts';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { useRootPageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import styles from './product-code-control.module.css';
import { codesFor } from './product-codes.ts';

/**
 * Imported on demand, so the search and the list need not load along with a page that merely shows
 * a code.
 */
const CodeChoices = lazyScreen(async () => (await import('./code-choices.tsx')).CodeChoices);

/**
 * One wording for the popup, the list in it and the tooltip of the button.
 */
const label = 'مدل و کد کالا';

interface ProductCodeControlProps {
  readonly product: Product;
  /** The shopper has chosen a model by its code. */
  readonly onOpen: (model: Product) => void;
}

/** The item code of a product; one with models offers theirs too. */
export function ProductCodeControl({ product, onOpen }: ProductCodeControlProps) {
  const stack = useRootPageStack();
  const hub = useAppState();
  // Without models the codes never change.
  const constant = product.type === 'variable' ? undefined : codesFor(product, hub);
  // A product that is not variable gets the list computed above, whatever the hub announces. For
  // the others the codes are read from the hub anew, so models that arrive can change both the
  // first code and the presence of the button.
  const codes = useHub((hub) => constant ?? codesFor(product, hub));
  const [first, second] = codes;
  // Stands below the hooks, which must run in the same number whether or not there is a code.
  if (first === undefined) return null;
  const open = async (anchor: HTMLElement) => {
    const model = await showPopup<Product>(stack, {
      anchor,
      label,
      // The popup gets the codes of this moment; models that arrive later it reads from the hub by
      // itself.
      view: (route) => (
        <CodeChoices {...{ label, product, codes }} onSelect={(choice) => route.close(choice)} />
      ),
    });
    // Closing the popup without a choice gives no model, and then `onOpen` is not called.
    if (model) onOpen(model);
  };
  // Codes 'R', 'A' and 'B' show 'R' with the button; a lone 'S' shows just the code.
  return (
    <span className={styles.picker} data-key={second === undefined ? undefined : `sku-picker-${product.id}`}>
      <ZvSku code={first} data-key={`product-sku-${product.id}`} />
      {second !== undefined && (
        <button
          type="button"
          {...tooltip(label)}
          aria-description={product.name}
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
