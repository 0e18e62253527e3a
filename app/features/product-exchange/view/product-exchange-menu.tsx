/*
 * Gathers the actions for a product's page: those common to products in the middle, and around
 * them the ways to hand the product to other devices and applications. The latter appear only for
 * a public catalogue item whose id is within the limit for links. Most actions open a view of
 * their own; sharing the data asks the phone directly and speaks up only when that fails.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectMenuButton } from '../../../design/objects/object-menu-button.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { Product } from '../../../domain/product.ts';
import { askPhone } from '../../../platform/ask-phone.ts';
import { highestLinkedId } from '../../links/page-paths.ts';
import { productActions } from '../../product-actions/view/product-actions.tsx';
import { showProductBleSender } from '../../product-ble/view/product-ble.tsx';
import { productQrLink } from '../../qr-codes/product-qr-link.ts';
import { showGalleryProductQr } from '../../qr-codes/view/show-gallery-product-qr.tsx';

/** What can be done with the product of a page, the ways to other devices and applications among it. */
export function ProductExchangeMenu({ product }: { product: Product }) {
  const hub = useAppState();
  const context = usePageContext();
  const { id } = product;
  // Only an answer of exactly `true` counts as shared, and then nothing is shown here. A refusal,
  // or no usable answer, ends in the warning.
  const share = async () => {
    if (!context.mounted) return;
    const { channels } = hub.platform;
    const answer = await askPhone(channels, 'zelvora/platform', 'sharePublicProduct', { productId: id });
    if (answer === true) return;
    ZvToast.show(context, 'اشتراک‌گذاری دادهٔ کالا در دسترس نیست.', { kind: 'warning' });
  };
  // Gives its actions back, or an empty list that adds nothing when spread, so one condition
  // governs both places in the menu. The limit itself is included: 999999999999999 still gets
  // these entries, 1000000000000000 does not.
  const exchange = (...actions: ZvObjectAction[]) =>
    product.isPublicCatalogItem && id <= highestLinkedId ? actions : [];
  // The order matters to the test of this menu: the QR code comes first and sharing the data last,
  // whatever `productActions` puts between them.
  return (
    <ZvObjectMenuButton
      tooltip="گزینه‌های محصول"
      actions={() => [
        ...exchange({
          label: 'نمایش کد QR کالا',
          icon: 'qr_code_2',
          // The link is made on selection, so it is asked for only with a product that has passed
          // `exchange`.
          onSelected: () => void showGalleryProductQr(context, product, productQrLink(product), hub.feedback),
        }),
        ...productActions(context, hub, product),
        ...exchange(
          {
            label: 'ارسال با بلوتوث',
            icon: 'bluetooth',
            onSelected: () => void showProductBleSender(context, product),
          },
          { label: 'اشتراک‌گذاری دادهٔ کالا', icon: 'data_object', onSelected: () => void share() },
        ),
      ]}
      onOpened={() => hub.feedback()}
    />
  );
}
