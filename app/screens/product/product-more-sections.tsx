/*
 * Draws the part of a product page below the purchase: specifications, description, pinout, files,
 * requests for content and the number of viewers. The page passes in the product to present and
 * its family, and several sections fall back to the family where the model has nothing of its own.
 * Links from the description, the pinout and the files all go to openResource of the screen. State
 * that changes on its own is read from the hub in small components, close to where it is shown.
 */
import { memo } from 'react';
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { Uri } from '../../base/uri.ts';
import { ZvSectionTitle } from '../../design/layout.tsx';
import { ZvProductName } from '../../design/product/product-name.tsx';
import { zvSentence } from '../../design/text/sentence.tsx';
import type { Product, ProductResource } from '../../domain/product.ts';
import { productUrl } from '../../features/links/page-paths.ts';
import { miniAppPublicShareForLink } from '../../features/mini-app/mini-app-public-share.ts';
import { MiniAppShareButton } from '../../features/mini-app/view/mini-app-controls.tsx';
import { ProductPinout } from '../../features/pinout/view/product-pinout.tsx';
import { ZvProductDescription } from '../../features/product-description/view/product-description.tsx';
import { Button } from '../../toolkit/controls/button.tsx';
import { Card } from '../../toolkit/controls/card.tsx';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../toolkit/controls/linear-progress.tsx';
import { ListTile } from '../../toolkit/controls/list-tile.tsx';
import { useScaledText } from '../../toolkit/device.tsx';
import { pinoutSnapshot, renderedQuality } from './content-representation.ts';
import { LiveViewers } from './live-viewers.tsx';
import { ProductContentFeedback } from './product-content-feedback.tsx';
import styles from './product-more-sections.module.css';
import type { ProductScreenState } from './product-screen-state.ts';
import { specificationsOf } from './product-specifications.ts';

interface MoreSectionsProps {
  readonly screen: ProductScreenState;
  /**
   * Index of the page among those of the screen, under which the shopper's choice of a model is
   * kept.
   */
  readonly page: number;
  /** The page is in view. */
  readonly isCurrent: boolean;
  readonly product: Product;
  readonly parent: Product;
}

/** What a shopper reads who wants to know more: specifications, description, pinout, files, and who else looks. */
export const ProductMoreSections = memo(function ProductMoreSections(props: MoreSectionsProps) {
  const { screen, isCurrent, product, parent } = props;
  const hub = useAppState();
  // A model that is resolved speaks for itself even with an empty description, and the section is
  // then left out. Before that, the family's text fills the gap. The link for relative addresses
  // is taken from the same product as the text.
  const described = product.hasResolvedPresentation || product.description.trim() !== '' ? product : parent;
  // Here only the list counts: a resolved model without files still shows those of its family.
  const resources = product.resources.length > 0 ? product.resources : parent.resources;
  return (
    <div className={styles.sections}>
      <MissingDetail product={parent} />
      <Specifications product={product} parent={parent} />
      {described.description.trim() !== '' && (
        <section className={styles.section}>
          <ZvSectionTitle title="بیشتر بشناس" />
          <ZvProductDescription
            html={described.descriptionHtml}
            baseUri={described.link === '' ? undefined : Uri.parse(described.link)}
            onOpen={screen.links.openResource}
            feedback={hub.feedback}
          />
        </section>
      )}
      {isCurrent && <Pinout {...props} />}
      {resources.length > 0 && <Resources resources={resources} onOpen={screen.links.openResource} />}
      {isCurrent && <ProductContentFeedback product={product} />}
      <Viewers productId={product.id} />
      {miniAppPublicShareForLink(productUrl(product)?.toString() ?? '', product.name) && (
        <MiniAppShareButton />
      )}
    </div>
  );
});

/** The pins of the chosen model, or of the product itself. */
function Pinout({ screen, page, product }: MoreSectionsProps) {
  const hub = useAppState();
  // The choice can be ahead of the product on show. If model 72 is chosen but not yet loaded, the
  // page still presents family 7, while the pins asked for are already those of 72. A model that
  // has gone gives way to the presented product.
  const productId = useHub((hub) => {
    const selected = screen.presented.selected(page);
    return selected === undefined || hub.productRemoved(selected) ? product.id : selected;
  });
  const isResolved = product.hasResolvedPresentation;
  // Its revisions serve as parts of the key below, where a missing one leaves an empty place:
  // "7,false,,". A new revision, or the change to resolved, therefore mounts the pinout again and
  // drops its earlier state.
  const quality = renderedQuality(product);
  // A resolved product already carries its pinout, so the loader answers from it without the hub.
  // Otherwise the hub loads by id, and isWanted is passed on to it.
  return (
    <div className={styles.pinout}>
      <ProductPinout
        // Other content begins anew.
        key={[productId, isResolved, quality?.revision, quality?.fields.get('pinout')?.revision].join()}
        productId={productId}
        preferences={hub.repository.preferences}
        loadPinout={
          isResolved
            ? async () => pinoutSnapshot(product)
            : (id, isWanted) => hub.loadProductPinout(id, isWanted)
        }
        onOpenSource={screen.links.openResource}
      />
    </div>
  );
}

function Specifications({ product, parent }: Pick<MoreSectionsProps, 'product' | 'parent'>) {
  // True when the device enlarges text to more than one and a half times, as 14 × 1.5 = 21; at
  // exactly 21 the usual layout stays.
  const isLarge = useScaledText(14) > 21;
  const specifications = specificationsOf(product, parent);
  // Keeps the title and card from standing over an empty list.
  if (specifications.length === 0) return null;
  return (
    <section className={styles.section}>
      <ZvSectionTitle title="مشخصات فنی" />
      <Card>
        <dl className={styles.specifications}>
          {specifications.map(({ name, values }, index) => (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a product have no other name
              key={index}
              className={styles.specification}
              data-large={isLarge || undefined}
            >
              <dt className={styles.term}>{name}</dt>
              <dd className={styles.value}>
                <ZvProductName text={values.join('، ')} />
              </dd>
            </div>
          ))}
        </dl>
      </Card>
    </section>
  );
}

function Resources({
  resources,
  onOpen,
}: {
  /**
   * A title may be empty; the row then bears a general label for a product file.
   */
  resources: readonly ProductResource[];
  /**
   * The promise is not awaited by the row, so a failure has to be reported by the callback itself,
   * as openResource does for downloads with a message.
   */
  onOpen: (url: string) => Promise<void>;
}) {
  return (
    <section>
      <ZvSectionTitle title="فایل‌ها و راهنماها" />
      <div className={styles.resources}>
        {resources.map(({ title, url }, index) => (
          <ListTile
            // biome-ignore lint/suspicious/noArrayIndexKey: two files may bear the same name
            key={index}
            leading="download"
            title={zvSentence(title || 'فایل محصول')}
            trailing={<Icon name="chevron_right" size={18} />}
            onPress={() => void onOpen(url)}
          />
        ))}
      </div>
    </section>
  );
}

function Viewers({ productId }: { productId: number }) {
  // Read here and not in ProductMoreSections, so that following the counts is the business of this
  // one line. While none are known, LiveViewers draws nothing.
  const counts = useHub((hub) => hub.pdpViewerCounts(productId));
  return <LiveViewers counts={counts} />;
}

/** A list knows little of a product: says that the rest is on its way, or could not be read. */
function MissingDetail({ product }: { product: Product }) {
  // Gets the family or, for a product without one, the product itself. Since variable products
  // return early below, a notice appears just for products of other types.
  const hub = useAppState();
  // Details that are present outweigh a failure: once they have been read, neither the progress
  // nor the failure is shown, even if modelsFailed still holds.
  const { isRead, failed } = useHub((hub) => ({
    isRead: hub.productDetail(product.id) !== undefined,
    failed: hub.modelsFailed(product.id),
  }));
  // A family says it where its models are chosen.
  if (isRead || product.type === 'variable') return null;
  // Neither read nor failed is taken as still loading, so the bar stays until the hub reports one
  // of the two.
  if (!failed) return <LinearProgress label="دریافت مشخصات کالا" />;
  return (
    <div className={styles.failure}>
      دریافت مشخصات کالا انجام نشد.
      <Button variant="text" icon="refresh" onClick={() => hub.retryPdp()}>
        تلاش دوباره
      </Button>
    </div>
  );
}
