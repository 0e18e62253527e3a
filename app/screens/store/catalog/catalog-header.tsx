/*
 * Builds the app bars of the home tab and the products tab from the same drawer, connection and
 * menu buttons. The home bar adds a way into the search, while the products bar takes its title
 * from the category in the hub's query and adds a way out of it.
 */
import { ZvLogo } from '../../../design/logo.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { ConnectionButton } from '../connection-button.tsx';
import { DrawerButton } from '../drawer-button.tsx';
import { HeaderMenu } from '../header-menu.tsx';
import { useHub, useStore } from '../store-context.tsx';
import { CategoryTitle } from './category-title.tsx';

export function HomeHeader() {
  const store = useStore();
  return (
    <AppBar
      leading={<DrawerButton />}
      title={<ZvLogo width={142} height={36} />}
      actions={
        <>
          <ConnectionButton />
          <IconButton icon="search" label="جستجو" onClick={() => store.openSearch()} />
          <HeaderMenu />
        </>
      }
    />
  );
}

export function ProductsHeader() {
  const store = useStore();
  // Undefined means that no category is chosen. A chosen id that is not among the categories still
  // gets a general name, so its close button appears and the shopper can leave it.
  const category = useHub(({ query, categories }) =>
    query.category === undefined
      ? undefined
      : (categories.find(({ id }) => id === query.category)?.name ?? 'محصولات'),
  );
  return (
    <AppBar
      leading={<DrawerButton />}
      title={category === undefined ? 'جستجوی محصولات' : <CategoryTitle name={category} />}
      actions={
        <>
          <ConnectionButton />
          {category !== undefined && (
            <IconButton icon="close" label="همه دسته‌ها" onClick={() => store.browse()} />
          )}
          <HeaderMenu />
        </>
      }
    />
  );
}
