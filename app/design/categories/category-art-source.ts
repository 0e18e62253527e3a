import type { Category } from '../../domain/category.ts';
import { categoryArtUrl } from '../../domain/category-art-url.ts';
import { carriedArt } from './carried-art.ts';

export interface CategoryArtSource {
  /** The application has a picture of the category, which stands in as long as there is no other. */
  readonly isCarried: boolean;
  /** Where the shop's picture lies, when it is another one than the application's. */
  readonly url: string | undefined;
}

export function categoryArtSource({ id, slug, image }: Category): CategoryArtSource {
  const carried = carriedArt.get(id);
  const isCarried = carried?.[0] === slug;
  const url = categoryArtUrl(image);
  const isSame = isCarried && url?.endsWith(`/zelvora-category-${id}-${carried[1]}.webp`) === true;
  return { isCarried, url: isSame ? undefined : url };
}
