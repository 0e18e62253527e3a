import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import type { Product } from '../../domain/product.ts';
import { InlineGallery } from '../../features/gallery/view/inline-gallery.tsx';
import type { ProductLayout } from './product-layout.ts';
import type { ProductScreenState } from './product-screen-state.ts';
import { useOnArrival } from './use-arrived.tsx';

interface ProductPhotosProps {
  readonly screen: ProductScreenState;
  readonly product: Product;
  readonly parent: Product;
  readonly isCurrent: boolean;
  readonly layout: ProductLayout;
  /** The height of the photos beside the texts; none where they stand above them. */
  readonly galleryHeight: number | undefined;
}

/** The photos of the product that a page is about; a touch shows them large. */
export function ProductPhotos({
  screen,
  product: presented,
  parent,
  isCurrent,
  layout,
  galleryHeight,
}: ProductPhotosProps) {
  const hub = useAppState();
  const { id } = presented;
  const product = photoProductOf(presented, parent);
  const isRead = useHub((hub) => hub.productDetail(product.id) !== undefined);
  const isComplete = useOnArrival(isRead);
  return (
    <InlineGallery
      product={product}
      photoOwner={id}
      generation={screen.photoGeneration(id)}
      tablet={layout.tablet}
      height={galleryHeight}
      current={isCurrent}
      complete={isComplete}
      productFor={(other) => screen.photoProduct(other, presented, product)}
      photoStage={(image) => screen.photoStage(presented, image)}
      reloadPhotos={(other) => screen.reloadPhotos(other, id)}
      reloadProduct={() => hub.loadProduct(id, { allowSummary: false, forceRefresh: true })}
      openGallery={(initialPhotos, index, openOptions) =>
        screen.openGallery(presented, product, index, { initialPhotos, openOptions })
      }
    />
  );
}

/** Whose photos a page shows: a model without photos of its own has those of its family. */
function photoProductOf(product: Product, parent: Product): Product {
  const speaksForItself =
    product.hasResolvedPresentation ||
    product.confirmedMissingPhoto ||
    product.photoStatus === 'temporarily_unavailable' ||
    product.images.length > 0 ||
    parent.images.length === 0;
  return speaksForItself ? product : parent;
}
