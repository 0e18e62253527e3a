/*
 * Draws one category as a picture with its name; a press lists its products. The region around it
 * offers the same step as an object action, along with link actions when the category has an
 * address on the web.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { buildSettings } from '../../../base/build-settings.ts';
import { Uri } from '../../../base/uri.ts';
import { ZvCategoryArt } from '../../../design/categories/category-art.tsx';
import { objectLinkActions, type ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import type { Category } from '../../../domain/category.ts';
import { categoryPath } from '../../../features/links/page-paths.ts';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { useStore } from '../store-context.tsx';
import styles from './category-card.module.css';

/** One category of the home tab's rail. */
export function CategoryCard({ category }: { category: Category }) {
  const hub = useAppState();
  const store = useStore();
  const { context } = store;
  const browse = () => store.browse({ category });
  // Handed over as a function, so the path is worked out from the categories that the hub holds
  // when the actions are asked for.
  const actions = (): ZvObjectAction[] => {
    const path = categoryPath(category, hub.categories);
    // Without a path `address` is falsy too, and browsing is the one action left.
    const address = path && Uri.https(buildSettings.webAppHost, path).toString();
    return [
      { label: 'مشاهده دسته', icon: 'category', onSelected: browse },
      ...(address ? objectLinkActions(context, address, category.name) : []),
    ];
  };
  return (
    <ZvObjectRegion actionsBuilder={actions} feedback={hub.feedback}>
      <Ink className={styles.card} onClick={browse}>
        <ZvCategoryArt category={category} size={60} />
        <span className={styles.name}>{category.name}</span>
      </Ink>
    </ZvObjectRegion>
  );
}
