/*
 * Lists the categories of the store's hub as plain tiles, in the order the hub has them. A press
 * closes the sheet's route and then has the store browse that category.
 */
import { ListTile } from '../../toolkit/controls/list-tile.tsx';
import { ModalTitle } from '../../toolkit/modal-frame.tsx';
import type { StackRoute } from '../../toolkit/stack-route.ts';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { StoreScreenState } from './store-screen-state.ts';

/** All categories of the store. */
export function CategoriesSheet({ store, route }: { store: StoreScreenState; route: StackRoute }) {
  // The hub comes with the `store` prop, so the sheet needs no store context around it.
  const categories = useListenable(store.hub, (hub) => hub.categories);
  return (
    <div>
      <ModalTitle>دسته‌بندی محصولات</ModalTitle>
      {categories.map((category) => (
        <ListTile
          key={category.id}
          title={category.name}
          onPress={() => {
            route.close();
            store.browse({ category });
          }}
        />
      ))}
    </div>
  );
}
