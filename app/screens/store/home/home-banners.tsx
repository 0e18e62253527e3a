import { useMemo } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { type JsonObject, objectList } from '../../../base/json.ts';
import { useStore } from '../store-context.tsx';
import { carouselAction } from './carousel-action.ts';
import { ServerCarousels } from './server-carousels.tsx';

/** The shop's banners: each leads to a product or to one of the request forms, or just tells something. */
export function HomeBanners() {
  const hub = useAppState();
  const store = useStore();
  const carousels = useHub((hub) => hub.bootstrap.carousels);
  // A banner comes to life when the application gets to know its product.
  useHub((hub) => hub.knownProducts.size);
  const items = useMemo(
    () => objectList(carousels).filter(({ kind }) => kind !== 'product_story'),
    [carousels],
  );
  const action = (item: JsonObject) =>
    carouselAction(item, hub, {
      openForm: (form) => store.openPrivate({ kind: 'requestForm', form }),
      openProduct: (product) => store.openProduct(product, [product]),
    });
  return <ServerCarousels items={items} action={action} />;
}
