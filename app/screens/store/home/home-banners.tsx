import { useMemo } from 'react';
import { type JsonObject, objectList } from '../../../base/json.ts';
import { openPrivate } from '../open-private.ts';
import { useHub, useStore } from '../store-context.tsx';
import { carouselAction } from './carousel-action.ts';
import { ServerCarousels } from './server-carousels.tsx';

/** The shop's banners: each leads to a product or to one of the request forms, or just tells something. */
export function HomeBanners() {
  const store = useStore();
  const carousels = useHub((hub) => hub.bootstrap.carousels);
  // A banner comes to life when the application gets to know its product.
  useHub((hub) => hub.knownProducts.size);
  const items = useMemo(
    () => objectList(carousels).filter(({ kind }) => kind !== 'product_story'),
    [carousels],
  );
  const action = (item: JsonObject) =>
    carouselAction(item, store.hub, {
      openForm: (form) => void openPrivate(store.context, store.hub, { kind: 'requestForm', form }),
      openProduct: (product) => store.openProduct(product, [product]),
    });
  return <ServerCarousels items={items} action={action} reconnect={store.hub.reconnectRevision} />;
}
