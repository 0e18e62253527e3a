import { useState } from 'react';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ZvCategoryArt } from '../../../design/categories/category-art.tsx';
import type { Category } from '../../../domain/category.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { SearchField } from '../../../toolkit/controls/search-field.tsx';
import { ModalTitle } from '../../../toolkit/modal-frame.tsx';
import type { StackRoute } from '../../../toolkit/stack-route.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { StoreScreenState } from '../store-screen-state.ts';
import styles from './categories-sheet.module.css';

/** All categories of the store, found by their names. */
export function CategoriesSheet({ store, route }: { store: StoreScreenState; route: StackRoute }) {
  const { hub } = store;
  const categories = useListenable(hub, (state) => state.categories);
  const [text, setText] = useState('');
  const wanted = text.trim().toLowerCase();
  const matches = categories.filter(({ name }) => name.toLowerCase().includes(wanted));
  const browse = (category: Category) => {
    route.close();
    // A search goes on in the category.
    store.browse({ category, ...(hub.tab === StoreTab.products && { term: hub.query.search }) });
  };
  return (
    <div className={styles['sheet']}>
      <ModalTitle>دسته‌بندی محصولات</ModalTitle>
      <SearchField value={text} onChange={setText} hint="جستجو در دسته‌ها" />
      <ul className={styles['list']}>
        {matches.map((category) => (
          <li key={category.id}>
            <Card>
              <ListTile
                leading={<ZvCategoryArt category={category} size={48} />}
                title={category.name}
                subtitle={describe(category, categories)}
                trailing={<Icon name="chevron_right" />}
                onPress={() => browse(category)}
              />
            </Card>
          </li>
        ))}
      </ul>
      {matches.length === 0 && <p className={styles['nothing']}>دسته‌ای پیدا نشد.</p>}
    </div>
  );
}

function describe({ parent, count }: Category, categories: readonly Category[]): string {
  const parentName = parent === 0 ? '' : categories.find(({ id }) => id === parent)?.name;
  return [parentName, `${count} کالا`].filter(Boolean).join(' · ');
}
