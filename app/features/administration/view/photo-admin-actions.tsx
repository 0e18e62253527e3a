/*
 * Offers two actions on a photo to accounts that may administer photos, and an empty list
 * otherwise. The right and the sign-in are looked at twice, when the actions are offered and again
 * when one is chosen, because either can change in between. Both actions open the same full-screen
 * manager.
 */
import type { PageContext } from '../../../app-state/page-context.ts';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import type { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import { showDialog } from '../../../toolkit/overlays/show.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { PhotoOwner } from '../photo-owner.ts';

const PhotoManager = lazyScreen(async () => (await import('./photo-manager.tsx')).PhotoManager);

const capability = 'admin_product_photos';

/** What the shop's own people can do with a photo where it is shown; nothing for everybody else. */
export function photoAdminActions(
  auth: AuthController,
  context: PageContext,
  /** The photo is still the one for which the actions were offered. */
  stillCurrent: () => boolean,
  /** Reads the product anew whose photos were chosen or arranged. */
  onSaved: ((productId: number) => Promise<void>) | undefined,
  product: Product | undefined,
  target: GalleryPhotoTarget | undefined,
): readonly ZvObjectAction[] {
  // The photo and the product can be out of step for a moment; actions are offered only when both
  // name the same product.
  if (!target || !product || product.id !== target.productId || !product.isPublicCatalogItem) return [];
  const mayAdminister = () => auth.allowsNativeAdmin(capability);
  const owner = mayAdminister() ? PhotoOwner.from(product) : undefined;
  const { sessionIdentity } = auth;
  if (!owner || sessionIdentity === undefined) return [];

  // The sign-in is the one captured when the actions were offered, so after signing in as somebody
  // else an old action does nothing.
  const open = (selectCurrent: boolean) => () => {
    const isSame = mayAdminister() && auth.sessionIdentity === sessionIdentity;
    if (!context.isCurrent || !stillCurrent() || !isSame) return;
    const { pictureKey } = target;
    const inputs = { owner, productName: product.name, sessionIdentity, pictureKey, selectCurrent, onSaved };
    void showDialog(context.stack, {
      fullScreen: true,
      dismissible: false,
      view: (route) => (
        <PhotoManager inputs={{ controller: auth, ...inputs }} onClose={() => route.close()} />
      ),
    });
  };
  // The first action has the manager preselect this photo after its reading; saving it still takes
  // a confirmation there.
  return [
    { label: 'انتخاب به‌عنوان پیش‌فرض', icon: 'star', onSelected: open(true) },
    { label: 'ترتیب و انتخاب تصاویر', icon: 'photo_library', onSelected: open(false) },
  ];
}
