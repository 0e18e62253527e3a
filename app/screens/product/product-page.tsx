/*
 * Draws one page of the product screen. It asks the presented products for the page's seed, the
 * product it shows and that product's parent, and hands them down to the photos, the head and the
 * later sections. What the shopper chooses there goes back to the shared screen state, whose
 * notice makes the page read them anew. The sections farther down join only once they are wanted,
 * and a removed product replaces the whole page with a short notice.
 */
import { memo, type ReactNode, useEffect, useState } from 'react';
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { usePageContext } from '../../app-state/use-page-context.tsx';
import { copyObjectText } from '../../design/objects/copy-object-text.ts';
import { ZvConditionBadge } from '../../design/product/condition-badge.tsx';
import { ZvPartNumber } from '../../design/product/part-number.tsx';
import { ZvProductMetadata } from '../../design/product/product-metadata.tsx';
import { ZvProductName } from '../../design/product/product-name.tsx';
import { ZvToast } from '../../design/toasts/toast.ts';
import type { Product } from '../../domain/product.ts';
import { ManagedStoreValue } from '../../features/administration/view/managed-store-value.tsx';
import { ProductCodeControl } from '../../features/product-models/view/product-code-control.tsx';
import { ProductModelPicker } from '../../features/product-models/view/product-model-picker.tsx';
import { say } from '../../toolkit/say.ts';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { ProductLayout } from './product-layout.ts';
import { ProductMoreSections } from './product-more-sections.tsx';
import styles from './product-page.module.css';
import { ProductPanes } from './product-panes.tsx';
import { ProductPhotos } from './product-photos.tsx';
import { type ProductScreenState, readingList } from './product-screen-state.ts';
import { useArrived, useOnArrival } from './use-arrived.tsx';

const gone = 'این کالا دیگر در دسترس نیست.';

interface ProductPageProps {
  readonly screen: ProductScreenState;
  /** Its place among the pages. */
  readonly page: number;
  /** It is the one in view. */
  readonly isCurrent: boolean;
  readonly layout: ProductLayout;
  /** The height of the photos beside the texts; none where they stand above them. */
  readonly galleryHeight: number | undefined;
}

/** One of the products: what it is, what it looks like, and everything that the shop knows of it. */
export const ProductPage = memo(function ProductPage(props: ProductPageProps) {
  // The memo skips a render while the props are the same objects, and the screen stays the same
  // object when its state changes. Such changes reach the page only through the subscription
  // below.
  const { screen, page, isCurrent, layout, galleryHeight } = props;
  // Another model may have been chosen, or the photos read anew.
  const { presented } = useListenable(screen);
  // The seed, not the model on show, names the scroll positions: a seed with id 12 gives
  // "product:12". ProductPanes and showModels build the same name from it, so all of them must go
  // on using the seed.
  const seed = presented.seed(page);
  const { isRemoved, product, parent } = useOnArrival(
    useHub(() => ({
      isRemoved: presented.removed(page),
      product: presented.presentation(page),
      parent: presented.parent(page),
    })),
  );
  // Either reason needs the full height in the first render: a start at the models, or a
  // remembered offset above 0, which a shorter page could not reach.
  const isWhole = useLaterSections(
    isCurrent,
    screen.beginsBelow || screen.list(readingList(seed)).offset > 0,
  );
  // This stands below the hooks because a product can be removed while its page is mounted, and
  // React needs the same hooks in each render.
  if (isRemoved) return <Gone isCurrent={isCurrent} />;
  return (
    <ProductPanes
      screen={screen}
      seed={seed}
      wide={galleryHeight !== undefined}
      gallery={<ProductPhotos {...props} product={product} parent={parent} />}
    >
      <Head screen={screen} page={page} product={product} parent={parent} tablet={layout.tablet} />
      {isWhole && (
        <ProductMoreSections
          screen={screen}
          page={page}
          isCurrent={isCurrent}
          product={product}
          parent={parent}
        />
      )}
    </ProductPanes>
  );
});

/** The product may leave the shop while somebody listens to its page. */
function Gone({ isCurrent }: { isCurrent: boolean }) {
  // Pages beside the one in view stay silent. The effect runs again when the page comes into view,
  // so the notice is spoken then.
  useEffect(() => {
    if (isCurrent) say(gone);
  }, [isCurrent]);
  return <p className={styles.removed}>{gone}</p>;
}

/**
 * What lies farther down is built once the page is in view and the screen stands still, or at once where the page was
 * left scrolled.
 */
function useLaterSections(isCurrent: boolean, isScrolled: boolean): boolean {
  // The argument counts for the first render only; a later change of isScrolled has no effect
  // here.
  const [isWhole, setWhole] = useState(isScrolled);
  // The hook comes first, since behind a false isCurrent it would be skipped and the order of
  // hooks would change.
  const isWanted = useArrived() && isCurrent;
  // Setting state while rendering makes React repeat this render at once, and the check of isWhole
  // ends that after one round. Nothing sets it back, so the sections stay when the shopper turns
  // to another page.
  if (isWanted && !isWhole) setWhole(true);
  return isWhole;
}

interface HeadProps {
  readonly screen: ProductScreenState;
  readonly page: number;
  readonly product: Product;
  readonly parent: Product;
  readonly tablet: boolean;
}

function Head({ screen, page, product, parent, tablet }: HeadProps) {
  const { condition } = product;
  // A list does not know it. It has its room from the beginning, so that it does not push away what is read below.
  const isAwaited = useOnArrival(useHub((hub) => hub.productDetail(parent.id) === undefined));
  const own = product.summary.trim();
  // The family's summary stands in only until the product has its resolved presentation. With an
  // own text of "" and "Board " on the family, this gives "Board" before that and "" afterwards.
  const summary = own === '' && !product.hasResolvedPresentation ? parent.summary.trim() : own;
  return (
    <>
      {product.partNumber !== '' && <ZvPartNumber product={product} />}
      <Metadata screen={screen} product={product} tablet={tablet} />
      <Name product={product} />
      {condition && (
        <div className={styles.condition}>
          <ZvConditionBadge condition={condition} compact={false} />
        </div>
      )}
      {parent.type === 'variable' && <Models screen={screen} page={page} parent={parent} />}
      {(summary !== '' || isAwaited) && (
        <p className={styles.summary}>{summary !== '' && <ZvProductName text={summary} />}</p>
      )}
    </>
  );
}

function Metadata({ screen, product, tablet }: Pick<HeadProps, 'screen' | 'product' | 'tablet'>) {
  const hub = useAppState();
  const context = usePageContext();
  // This looks at the product on show and not at its parent, so the code control is there only
  // while that product is itself the family.
  const isFamily = product.type === 'variable';
  // Until the hub has the models ready this is undefined, and the codes are then worked out
  // without them.
  const models = useHub((hub) =>
    isFamily && hub.modelsReady(product.id) ? hub.modelsFor(product.id) : undefined,
  );
  const copy = () => {
    hub.feedback();
    void copyObjectText(context, product.sku, 'کد کالا کپی شد.');
  };
  return (
    <div className={styles.metadata}>
      <ZvProductMetadata
        product={product}
        compact={false}
        alignEnd={tablet}
        codes={product.cardCodes(models ? { models } : {})}
        codeControl={
          isFamily ? (
            <ProductCodeControl product={product} onOpen={({ id }) => screen.selectModel(id)} />
          ) : undefined
        }
        onCopy={copy}
      />
    </div>
  );
}

/** The name, which the shop's own people can correct where it stands. */
function Name({ product }: { product: Product }): ReactNode {
  const hub = useAppState();
  const context = usePageContext();
  const reload = () => {
    // The name on the page comes from the product, so a correction needs a forced read that does
    // not settle for a summary. A failure is caught here and told in a toast instead of ending as
    // an unhandled rejection.
    hub.loadProduct(product.id, { allowSummary: false, forceRefresh: true }).catch(() => {
      ZvToast.show(context, 'نمایش عنوان تازه به دریافت دوبارهٔ کالا نیاز دارد.');
    });
  };
  return (
    <ManagedStoreValue auth={hub.auth} productId={product.id} onChanged={reload}>
      <h2 className={styles.name}>
        <ZvProductName text={product.name} />
      </h2>
    </ManagedStoreValue>
  );
}

function Models({ screen, page, parent }: Pick<HeadProps, 'screen' | 'page' | 'parent'>) {
  const hub = useAppState();
  const { presented } = screen;
  // The models and their loading state belong to the family, but the choice belongs to the page,
  // hence the two different keys.
  const shown = useHub((hub) => ({
    models: presented.models(parent),
    selected: presented.selected(page),
    ready: hub.modelsReady(parent.id),
    failed: hub.modelsFailed(parent.id),
  }));
  // The ref function is new in each render, so React calls the old one with null and then the new
  // one with the element. setPicker deletes and sets again, and showModels finds the picker of its
  // page there.
  return (
    <div className={styles.models}>
      <ProductModelPicker
        ref={(picker) => screen.setPicker(page, picker)}
        product={parent}
        {...shown}
        onChanged={screen.selectModel}
        onRetry={() => hub.retryPdp()}
      />
    </div>
  );
}
