/*
 * Shows the compared products as a table with one column per product and one row per property. The
 * ids come from the hub; `useDetails` asks for full details while `Table` draws whatever
 * `knownProducts` holds, so columns fill in as the details arrive. Below the fixed rows comes one
 * row for each specification name found in any product. Removing a product changes the hub's ids,
 * and with none left the page offers the way to the products instead.
 */
import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react';
import { useAppState, useHub, useInSight, usePages, usePhotoStage } from '../../../app-state/hub-scope.tsx';
import { showTab } from '../../../app-state/show-tab.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { StoreCollectionEmpty } from '../../../design/collection.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { ZvPrice } from '../../../design/product/price.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import { ZvStockBadge } from '../../../design/product/stock-badge.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { textDirection } from '../../../design/text/text-direction.ts';
import type { Product } from '../../../domain/product.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { followFocus } from '../../../toolkit/lists/follow-focus.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { productSpecs } from '../product-specs.ts';
import styles from './compare-screen.module.css';

/** The products that the shopper compares, side by side. */
export function CompareScreen() {
  // The hub owns the list, so a removal made in a column header comes back through here.
  const ids = useHub((hub) => hub.comparisonIds);
  const loading = useDetails(ids);
  const hub = useAppState();
  const stack = usePageStack();
  const browse = () => showTab(hub, stack, StoreTab.products);
  return (
    <div className={styles.page}>
      <AppBar
        title="مقایسه محصولات"
        actions={<IconButton icon="playlist_add" label="افزودن محصول به مقایسه" onClick={browse} />}
      />
      {ids.length === 0 ? (
        <StoreCollectionEmpty
          icon="compare_arrows"
          title="محصولی برای مقایسه انتخاب نشده است"
          message="از منوی محصول، آن را به مقایسه اضافه کنید."
          actionLabel="دیدن محصولات"
          onAction={browse}
        />
      ) : (
        <div className={styles.content}>
          {loading.size > 0 && (
            <LinearProgress height={2} label="در حال دریافت مشخصات" className={styles.progress ?? ''} />
          )}
          <Table ids={ids} loading={loading} />
        </div>
      )}
    </div>
  );
}

/**
 * Reads the details of the products that are compared when the page opens; gives those still on their way. What can't
 * be read now is shown as far as it is known, and comes when the shop is back.
 */
function useDetails(ids: readonly number[]): ReadonlySet<number> {
  const hub = useAppState();
  // State keeps the ids of the first render. Later removals change `ids` but not `first`, so they
  // don't start the reading anew.
  const [first] = useState(ids);
  // Seeded with all ids, so a product that is not known yet says it is loading from the first
  // render, not that it is unavailable.
  const [loading, setLoading] = useState<ReadonlySet<number>>(() => new Set(first));
  useEffect(() => {
    let isOpen = true;
    for (const id of first) {
      // Reads end in any order, so each removes its own id from the latest set instead of from one
      // captured earlier.
      const end = () => setLoading((others) => new Set([...others].filter((other) => other !== id)));
      // `allowSummary: false` asks for more than a summary, as the specifications need the
      // details. `finally` clears the loading mark after a failure too, so the column then shows
      // what is known.
      const read = () => hub.loadProduct(id, { allowSummary: false }).finally(end);
      // `isOpen` tells the recovery whether the page still wants the product. A final rejection is
      // swallowed, because the column already has its own text for a missing product.
      hub.recovery.insist(read, () => isOpen).catch(() => undefined);
    }
    return () => {
      isOpen = false;
    };
  }, [hub, first]);
  return loading;
}

/**
 * `product` is undefined for an id the hub doesn't know; its `specs` are then an empty map, so its
 * cells become dashes.
 */
interface Column {
  readonly id: number;
  readonly product: Product | undefined;
  readonly specs: ReadonlyMap<string, string>;
}

function Table({ ids, loading }: { ids: readonly number[]; loading: ReadonlySet<number> }) {
  // Keeps the order of `ids`, with undefined for unknown products, so a position means the same
  // product in both lists.
  const products = useHub((hub) => ids.map((id) => hub.knownProducts.get(id)));
  // Specifications are parsed again only when the products or ids change, not whenever a loading
  // mark goes.
  const columns = useMemo<readonly Column[]>(
    () => products.map((product, at) => ({ id: ids[at] ?? 0, product, specs: productSpecs(product) })),
    [products, ids],
  );
  // The union of all names in order of first appearance: a product with A and B followed by one
  // with B and C gives the rows A, B, C.
  const names = [...new Set(columns.flatMap(({ specs }) => [...specs.keys()]))];
  // Measures what 14 points become under the device's text size; above 19 the scroller gets
  // `data-large`, which the stylesheet can use.
  const isLarge = useScaledText(14) > 19;
  // Builds one row and asks `cell` for each column's content. Any falsy result becomes a dash: a
  // product out of stock gives false for its price, an unknown one gives undefined.
  const row = (label: string, cell: (column: Column) => ReactNode) => (
    <tr key={label}>
      <th scope="row" className={styles.label}>
        <bdi dir={textDirection(label)}>{label}</bdi>
      </th>
      {columns.map((column) => (
        <td key={column.id}>{cell(column) || '—'}</td>
      ))}
    </tr>
  );
  return (
    <Card className={styles.card}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons have the focus */}
      <div className={styles.scroller} data-large={isLarge || undefined} onFocus={followFocus}>
        <table className={styles.table} style={{ '--products': ids.length } as CSSProperties}>
          <tbody>
            <tr>
              <th scope="row" className={styles.label}>
                محصول
              </th>
              {columns.map(({ id, product }) => (
                <th key={id} scope="col" className={styles.product} aria-label={product?.name}>
                  <Head id={id} product={product} isLoading={loading.has(id)} />
                </th>
              ))}
            </tr>
            {row('قیمت', ({ product }) => product?.inStock && <ZvPrice product={product} />)}
            {row('موجودی', ({ product }) => product && <ZvStockBadge product={product} compact />)}
            {row('کد کالا', ({ product }) => product?.sku && <ZvSku code={product.sku} />)}
            {names.map((name) =>
              row(name, ({ specs }) => {
                // Undefined when this product lacks a specification that another one has; the row
                // then draws its dash.
                const value = specs.get(name);
                return value && <bdi dir={textDirection(value)}>{zvSentence(value, 10)}</bdi>;
              }),
            )}
          </tbody>
        </table>
      </div>
    </Card>
  );
}

function Head({ id, product, isLoading }: { id: number; product: Product | undefined; isLoading: boolean }) {
  const hub = useAppState();
  const photoStage = usePhotoStage(id);
  // Reports this product to the hub's sight tracking under the same id as the photo stage.
  useInSight(id);
  const pages = usePages();
  // Takes the product as an argument because the outer `product` may be undefined; only the branch
  // that has one calls it.
  const open = (shown: Product) => void pages.open({ kind: 'product', products: [shown] });
  // The removal button stands outside the choice between product and message, so an id without a
  // product can still be taken out of the comparison.
  return (
    <div className={styles.head}>
      {product ? (
        <>
          <ZvProductCardImage
            product={product}
            photoStage={photoStage}
            maxWidth={84}
            maxHeight={84}
            radius={18}
          />
          <Button variant="text" className={styles.name} onClick={() => open(product)}>
            <ZvProductName text={product.name} />
          </Button>
        </>
      ) : (
        <p className={styles.missing}>{isLoading ? 'در حال دریافت…' : 'کالا در دسترس نیست'}</p>
      )}
      <IconButton
        icon="close"
        label="حذف از مقایسه"
        aria-description={product?.name}
        onClick={() => hub.removeFromComparison(id)}
      />
    </div>
  );
}
