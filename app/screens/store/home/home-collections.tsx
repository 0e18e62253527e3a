import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { objectList, objectMap, textForm } from '../../../base/json.ts';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { Shelf } from '../../../toolkit/lists/shelf.tsx';
import { useStore } from '../store-context.tsx';
import { collectionQuery } from './collection-query.ts';

/** The shop's own selections: each is a way to sort the products. */
export function HomeCollections() {
  const hub = useAppState();
  const store = useStore();
  const collections = objectList(useHub((hub) => hub.bootstrap.collections));
  if (collections.length === 0) return null;
  return (
    <Shelf label="مجموعه‌ها">
      {collections.map((collection, index) => (
        <Chip
          // biome-ignore lint/suspicious/noArrayIndexKey: the shop's list has no names of its own
          key={index}
          icon="star_shine"
          onPress={() => {
            store.selectTab(StoreTab.products);
            void hub.refresh(collectionQuery(objectMap(collection.query)));
          }}
        >
          {textForm(collection.title)}
        </Chip>
      ))}
    </Shelf>
  );
}
