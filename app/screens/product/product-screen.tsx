import { useEffect, useRef, useState } from 'react';
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { ZvNoticePage } from '../../design/notice-page.tsx';
import { ZvProductMetadata } from '../../design/product/product-metadata.tsx';
import { ZvProductName } from '../../design/product/product-name.tsx';
import { zvSentence } from '../../design/text/sentence.tsx';
import { textDirection } from '../../design/text/text-direction.ts';
import type { Product } from '../../domain/product.ts';
import { ProductFavoriteButton } from '../../features/product-actions/view/product-favorite-button.tsx';
import { ProductModelPicker } from '../../features/product-models/view/product-model-picker.tsx';
import { AppBar } from '../../toolkit/controls/app-bar.tsx';
import { Button } from '../../toolkit/controls/button.tsx';
import { LinearProgress } from '../../toolkit/controls/linear-progress.tsx';
import { motionless } from '../../toolkit/lists/scroll-position.ts';
import { usePlace } from '../../toolkit/pages/place.tsx';
import { ProductBuyBar } from './product-buy-bar.tsx';
import { ProductPhotos } from './product-photos.tsx';
import styles from './product-screen.module.css';
import { readableLines } from './readable-lines.ts';

export interface ProductScreenProps {
  /** The list from which the product was opened. */
  readonly products: readonly Product[];
  readonly initialIndex?: number;
  /** "models" or "gallery": where the page begins. */
  readonly initialSection?: string | undefined;
  /** Told which product of the list the shopper has turned to. */
  readonly follow?: ((index: number) => void) | undefined;
}

/** One product: its photos, models and description, and the way into the cart. */
export function ProductScreen({ products, initialIndex = 0, initialSection }: ProductScreenProps) {
  const seed = products[Math.max(0, Math.min(initialIndex, products.length - 1))];
  return seed ? <ProductPage seed={seed} initialSection={initialSection} /> : <AppBar />;
}

function ProductPage({
  seed,
  initialSection,
}: Pick<ProductScreenProps, 'initialSection'> & { seed: Product }) {
  const hub = useAppState();
  const familyId = seed.parentId || seed.id;
  const [chosenId, choose] = useState(seed.parentId > 0 ? seed.id : seed.matchedVariationId);
  const { family, isRead, models, ready, failed, isRemoved } = useHub((state) => ({
    family: state.productDetail(familyId) ?? state.knownProducts.get(familyId) ?? seed,
    isRead: state.productDetail(familyId) !== undefined,
    models: state.modelsFor(familyId),
    ready: state.modelsReady(familyId),
    failed: state.modelsFailed(familyId),
    isRemoved: state.productRemoved(familyId),
  }));
  const product = models?.find(({ id }) => id === chosenId) ?? (chosenId === seed.id ? seed : family);
  useShownToHub(seed, product);

  const picker = useRef<HTMLElement>(null);
  const showModels = () => {
    picker.current?.scrollIntoView({ block: 'center', behavior: motionless() ? 'auto' : 'smooth' });
    picker.current?.querySelector('button')?.focus({ preventScroll: true });
  };
  useEffect(() => {
    if (initialSection === 'models') picker.current?.scrollIntoView({ block: 'center' });
  }, [initialSection]);

  if (isRemoved) return <ZvNoticePage icon="search_off" title="این کالا دیگر در دسترس نیست." />;
  const description = readableLines(product.json.description || family.json.description);
  return (
    <div className={styles.page}>
      <AppBar actions={<ProductFavoriteButton product={product} />} />
      <div className={styles.content}>
        <ProductPhotos product={product.images.length > 0 ? product : family} />
        <div className={styles.texts}>
          <h1 className={styles.name}>
            <ZvProductName text={product.name} />
          </h1>
          <ZvProductMetadata product={product} compact={false} />
          {family.type === 'variable' && (
            <ProductModelPicker
              ref={picker}
              product={family}
              models={models ?? []}
              selected={chosenId}
              ready={ready}
              failed={failed}
              onChanged={choose}
              onRetry={() => hub.retryPdp()}
              reconnections={hub.reconnectRevision}
            />
          )}
          {family.type !== 'variable' && !isRead && (
            <MissingDetail failed={failed} onRetry={() => hub.retryPdp()} />
          )}
          {description.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place alone
            <p key={index} className={styles.line} dir={textDirection(line)}>
              {zvSentence(line)}
            </p>
          ))}
        </div>
      </div>
      <ProductBuyBar product={product} onModels={family.type === 'variable' ? showModels : undefined} />
    </div>
  );
}

/** A list knows little of a product: says that the rest is on its way, or could not be read. */
function MissingDetail({ failed, onRetry }: { failed: boolean; onRetry: () => void }) {
  if (!failed) return <LinearProgress label="دریافت مشخصات کالا" />;
  return (
    <div className={styles.failure}>
      دریافت مشخصات کالا انجام نشد.
      <Button variant="text" icon="refresh" onClick={onRetry}>
        تلاش دوباره
      </Button>
    </div>
  );
}

/**
 * Lets the hub keep what is on the page fresh, and remember that the shopper has seen the product: also when
 * the page is on top again, for what lay over it may have been another product.
 */
function useShownToHub(seed: Product, shown: Product): void {
  const hub = useAppState();
  const [page] = useState(() => ({}));
  const isCurrent = usePlace((place) => place.isCurrent);
  const shownId = shown.id;
  useEffect(() => {
    if (isCurrent) hub.watchPdp(page, seed, shownId);
  }, [hub, page, seed, shownId, isCurrent]);
  useEffect(() => () => hub.unwatchPdp(page), [hub, page]);
  useEffect(() => {
    if (isCurrent) hub.recordProductView(seed);
  }, [hub, seed, isCurrent]);
}
