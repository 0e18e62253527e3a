import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import type { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import type { ProductContext } from '../../product-actions/view/product-context.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** What the shop's own people will be able to do with a photo where it is shown. Nothing yet: @notAvailable */
export function photoAdminActions(
  _auth: AuthController,
  _context: ProductContext,
  /** The photo is still the one for which the actions were offered. */
  _stillCurrent: () => boolean,
  /** Reads the product anew whose photos were chosen or arranged. */
  _onSaved: (productId: number) => Promise<void>,
  _product: Product | undefined,
  _target: GalleryPhotoTarget | undefined,
): readonly ZvObjectAction[] {
  return [];
}
