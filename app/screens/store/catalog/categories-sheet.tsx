/*
 * Shows a sheet in which the shopper narrows the hub's categories by typing part of a name and
 * then picks one. The typed text is local state, so the list is filtered again on each render and
 * the text is gone once the sheet is unmounted. A pick closes the sheet before the category is
 * handed to the caller.
 */
import { useState } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { ZvCategoryArt } from '../../../design/categories/category-art.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import type { Category } from '../../../domain/category.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { SearchField } from '../../../toolkit/controls/search-field.tsx';
import { ModalTitle } from '../../../toolkit/overlays/modal-frame.tsx';
import styles from './categories-sheet.module.css';

/** All categories of the store, found by their names. */
export function CategoriesSheet({
  onChoose,
  onClose,
}: {
  onChoose: (category: Category) => void;
  onClose: () => void;
}) {
  const categories = useHub((hub) => hub.categories);
  const [text, setText] = useState('');
  const wanted = text.trim().toLowerCase();
  // An empty field matches every category, because each string includes the empty one; the trim
  // makes a field of spaces count as empty too.
  const matches = categories.filter(({ name }) => name.toLowerCase().includes(wanted));
  const browse = (category: Category) => {
    onClose();
    onChoose(category);
  };
  return (
    <div className={styles.sheet}>
      <ModalTitle>دسته‌بندی محصولات</ModalTitle>
      <SearchField value={text} onChange={setText} hint="جستجو در دسته‌ها" />
      <ul className={styles.list}>
        {matches.map((category) => (
          <li key={category.id}>
            <Card>
              <ListTile
                leading={<ZvCategoryArt category={category} size={48} />}
                title={category.name}
                subtitle={zvSentence(describe(category, categories), 11)}
                trailing={<Icon name="chevron_right" />}
                onPress={() => browse(category)}
              />
            </Card>
          </li>
        ))}
      </ul>
      {matches.length === 0 && <p className={styles.nothing}>دسته‌ای پیدا نشد.</p>}
    </div>
  );
}

function describe({ parent, count }: Category, categories: readonly Category[]): string {
  // A parent of 0 marks the top level. A parent id that is not in the list gives undefined, which
  // is dropped below just like the empty string.
  const parentName = parent === 0 ? '' : categories.find(({ id }) => id === parent)?.name;
  // A parent "A" and a count of 12 give "A · 12 کالا"; without a parent name the separator goes as
  // well. A count of 0 stays, since it is already part of a text.
  return [parentName, `${count} کالا`].filter(Boolean).join(' · ');
}
