import { useMemo } from 'react';
import { type JsonObject, objectList } from '../../../base/json.ts';
import { PwaRoute } from '../../../navigation/pwa-route.ts';
import { RequestFormScreen } from '../../pages.tsx';
import { openPrivate } from '../open-private.ts';
import { useHub, useStore } from '../store-context.tsx';
import { carouselAction, type RequestForm } from './carousel-action.ts';
import { ServerCarousels } from './server-carousels.tsx';

const formPaths: Readonly<Record<RequestForm, string>> = {
  pcb: PwaRoute.pcbPath,
  foreign: '/import-of-electronic-products/',
};

/** The shop's banners: each leads to a product or to one of the request forms, or just tells something. */
export function HomeBanners() {
  const store = useStore();
  const carousels = useHub((hub) => hub.bootstrap['carousels']);
  // A banner comes to life when the application gets to know its product.
  useHub((hub) => hub.knownProducts.size);
  const items = useMemo(
    () => objectList(carousels).filter(({ kind }) => kind !== 'product_story'),
    [carousels],
  );
  const action = (item: JsonObject) =>
    carouselAction(item, store.hub, {
      openForm: (form) =>
        void openPrivate(store.context, store.hub, {
          name: formPaths[form],
          view: () => <RequestFormScreen auth={store.hub.auth} kind={form} />,
        }),
      openProduct: (product) => store.openProduct(product, [product]),
    });
  return <ServerCarousels items={items} action={action} reconnect={store.hub.reconnectRevision} />;
}
