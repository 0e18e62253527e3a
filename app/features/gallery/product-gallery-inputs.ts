import type { Product } from '../../domain/product.ts';
import type { ProductImage } from '../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../domain/product-photo-stage.ts';

/** What the large gallery needs to know of the page from which it is opened. */
export interface ProductGalleryInputs {
  /** Its photos are shown at first. */
  readonly product: Product;
  readonly initialIndex: number;
  /** Without them, all photos of the product. */
  readonly initialPhotos?: readonly ProductImage[] | undefined;
  /** What can be done with the photo is offered at once. */
  readonly openOptions?: boolean;
  /** The product that the page below is about. */
  readonly photoOwner: number;
  /** The newest form of that product, asked whenever the hub has news; nothing as long as it has no photos. */
  readonly currentProduct: () => Product | undefined;
  /** A product whose photos may be among these, by its id. */
  readonly productFor: (id: number) => Product | undefined;
  readonly photoStage: (image: ProductImage) => ProductPhotoStage | undefined;
  /** Reads the photos of a product from the shop, past every cache. */
  readonly reloadPhotos: (productId: number) => Promise<void>;
  /** Opens a document to which a pinout refers. */
  readonly openResource: (url: string) => Promise<void>;
}
