import { memo, useEffect, useMemo } from 'react';
import { useAppState, useInSight } from '../../../app-state/hub-scope.tsx';
import { openCardPhoto } from '../../../design/photos/open-card-photo.ts';
import { usePhotoServices } from '../../../design/photos/photo-scope.tsx';
import type { Product } from '../../../domain/product.ts';
import { callOff, putOff } from '../../../toolkit/spare-work.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { CatalogReturn } from '../catalog-return.ts';
import { useStore } from '../store-context.tsx';
import { useReturnLight } from '../use-return-light.tsx';
import { ProductTile } from './product-tile.tsx';
import type { TileRoom } from './tile-room.ts';

export interface CatalogTileProps {
  readonly product: Product;
  /** The list in which it stands, as it is when the shopper touches the tile. */
  readonly list: { readonly current: readonly Product[] };
  readonly anchor: CatalogReturn;
  readonly room: TileRoom;
  readonly rowView: boolean;
  readonly photos: boolean;
  readonly models: boolean;
  readonly spotlight?: boolean;
}

/** So many products further on, two lines of a phone, the photo is opened before its tile is built. */
const photosAhead = 4;

/** A tile with what its list does with it. */
export const CatalogTile = memo(function CatalogTile({ list, anchor, ...shown }: CatalogTileProps) {
  const store = useStore();
  const hub = useAppState();
  const { selection } = store;
  const { product } = shown;
  const { images } = usePhotoServices();
  useInSight(product.id);
  // A photo that is there already costs a flung list no frame of its own.
  useEffect(() => {
    const openNext = () => openCardPhoto(images, list.current[list.current.indexOf(product) + photosAhead]);
    if (!putOff(openNext)) openNext();
    return () => callOff(openNext);
  }, [images, list, product]);
  const { selected, selecting } = useListenable(selection, (ticked) => ({
    selected: ticked.has(product.id),
    selecting: ticked.size > 0,
  }));
  const light = useReturnLight(anchor, product.id);
  const actions = useMemo(
    () => ({
      onOpen: () => {
        if (selection.size > 0) selection.toggle(product.id);
        else store.openProduct(product, list.current, { origin: anchor });
      },
      onSelect: () => {
        hub.feedback();
        selection.toggle(product.id);
      },
      onModels: () => store.openProduct(product, list.current, { dialog: 'models', origin: anchor }),
      onOpenCode: (model: Product) => {
        const products = list.current.map((other) => (other.id === product.id ? model : other));
        store.openProduct(model, products, { origin: anchor, sourceCards: list.current });
      },
    }),
    [store, hub, selection, product, list, anchor],
  );
  return (
    <>
      <ProductTile {...shown} {...actions} selected={selected} selecting={selecting} />
      {light}
    </>
  );
});
