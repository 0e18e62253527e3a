/*
 * Lays the gestures of a list row around the content that `RowTile` draws, with the caller's
 * `surface` between the two. `ProductTile` loads it lazily, and switches off its own long press
 * for rows, since holding is handled here.
 */
import type { ReactNode } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { productComparisonAction } from '../../../features/product-actions/view/product-actions.tsx';
import { CatalogRowGestures } from '../row-gestures/catalog-row-gestures.tsx';
import { heldActions, RowPreview } from '../row-gestures/row-actions.tsx';
import type { ProductTileProps } from './product-tile.tsx';
import { RowTile } from './row-tile.tsx';

interface ProductRowProps extends ProductTileProps {
  readonly context: PageContext;
  /** Draws the surface of the tile around its content. */
  readonly surface: (content: ReactNode) => ReactNode;
}

/** A product as a row, which slides aside and can be held. */
export function ProductRow({ surface, ...props }: ProductRowProps) {
  const { product, context, selecting, onSelect } = props;
  const hub = useAppState();
  // Ticking turns the gestures off, leaving touches to the selection. Sliding to the end action
  // calls `onSelect`, which is how a selection can begin from here.
  return (
    <CatalogRowGestures
      productId={product.id}
      enabled={!selecting}
      actions={() => heldActions(context, hub, props)}
      changes={hub}
      preview={() => <RowPreview product={product} />}
      startAction={() => productComparisonAction(context, hub, product)}
      endAction={() => ({ label: 'انتخاب', icon: 'checklist', onSelected: onSelect })}
      feedback={hub.feedback}
    >
      {surface(<RowTile {...props} />)}
    </CatalogRowGestures>
  );
}
