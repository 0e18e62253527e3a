import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import type { Product } from '../../../domain/product.ts';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { highestLinkedId } from '../../links/page-paths.ts';
import { showExchangeDialog } from './exchange-dialog.tsx';

/** Lets a phone nearby read the public link of a product; ends when the shopper has closed the dialog. */
export async function showProductBleSender(context: PageContext, product: Product): Promise<void> {
  if (!context.mounted || !product.isPublicCatalogItem || product.id > highestLinkedId) return;
  await showExchangeDialog(context.stack, product);
}

/** Takes a product from a phone nearby and opens its page. */
export function ProductBleReceiveTile() {
  const { clientSupport } = useAppState();
  const context = usePageContext();
  const receive = async () => {
    if (clientSupport.blocksStore) return;
    const link = await showExchangeDialog(context.stack);
    if (!link || !context.isCurrent || clientSupport.blocksStore) return;
    context.pages.open({ kind: 'storeLink', link });
  };
  return (
    <ListTile
      leading="bluetooth_searching"
      title="دریافت کالا با بلوتوث"
      subtitle="پیوند کالا را از یک دستگاه نزدیک بگیرید."
      onPress={() => void receive()}
    />
  );
}
