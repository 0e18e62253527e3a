/*
 * Shows category art in several sizes and for each category in `carriedArt`, along with one that
 * is built from an id alone. The painted photos come as a promise: the inner component reads it
 * with `use`, and the `Suspense` around it shows nothing until it resolves.
 */
import { Suspense, use } from 'react';
import { carriedArt } from '../design/categories/carried-art.ts';
import { ZvCategoryArt } from '../design/categories/category-art.tsx';
import { ZvPhotoScope } from '../design/photos/photo-scope.tsx';
import { Category } from '../domain/category.ts';
import { paintedPhotos } from './painted-photos.ts';
import { Specimen } from './section.tsx';

const phone = { invoke: async () => true };
let photos: ReturnType<typeof paintedPhotos> | undefined;

const known = [...carriedArt].map(([id, [slug]]) => new Category({ id, slug }));
const [first] = known;

export function CategoriesSection() {
  // Made once, on the first render, and kept in the module. A new promise on each render would
  // make `use` suspend again and again.
  photos ??= paintedPhotos();
  return (
    <Suspense>
      <Categories images={photos} />
    </Suspense>
  );
}

function Categories({ images }: { images: ReturnType<typeof paintedPhotos> }) {
  return (
    <ZvPhotoScope images={use(images)} channels={phone}>
      <Specimen title="اندازه‌ها، و دسته‌ای بدون تصویر" row>
        {first && [40, 48, 60].map((size) => <ZvCategoryArt key={size} category={first} size={size} />)}
        <ZvCategoryArt category={new Category({ id: 9 })} size={60} />
      </Specimen>
      <Specimen title="دسته‌های فروشگاه" row>
        {known.map((category) => (
          <ZvCategoryArt key={category.id} category={category} size={60} />
        ))}
      </Specimen>
    </ZvPhotoScope>
  );
}
