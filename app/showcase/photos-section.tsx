/*
 * Shows product photos in their loading, finished and refused states at several sizes. The section
 * starts the painting of the scripted photos once, and `Photos` suspends until they are ready,
 * then offers them to the images below through the photo scope. `Page` and `Card` hold the usual
 * props of their kind, so a sample names only what differs.
 */
import { Suspense, use } from 'react';
import { ZvImage, type ZvImageProps } from '../design/photos/image.tsx';
import { ZvMissingPhotoMark } from '../design/photos/missing/missing-photo-mark.tsx';
import { ZvPhotoScope } from '../design/photos/photo-scope.tsx';
import { useAppearance } from '../design/theme/appearance-scope.tsx';
import { ProductPhotoStage } from '../domain/product-photo-stage.ts';
import { SwitchTile } from '../toolkit/controls/list-tile.tsx';
import { paintedPhotos } from './painted-photos.ts';
import { Specimen } from './section.tsx';

const phone = { invoke: async () => true };
/**
 * Kept outside the component because `use` needs the same promise in each render. A promise made
 * anew while rendering would suspend again and again.
 */
let photos: ReturnType<typeof paintedPhotos> | undefined;

export function PhotosSection() {
  // Painting starts with the first render of this section, not on import. Later visits reuse the
  // result.
  photos ??= paintedPhotos();
  return (
    <Suspense>
      <Photos images={photos} />
    </Suspense>
  );
}

/**
 * The prefix must match the one under which `paintedPhotos` registers its answers, and `name` must
 * be one of the keys there.
 */
const at = (name: string) => `https://photos/${name}`;
const refusals = ['404', '503'];

/**
 * Has to be a child of the `Suspense` above, since a component that suspends is caught only by a
 * boundary outside it. No fallback is given, so the place stays empty meanwhile.
 */
function Photos({ images }: { images: ReturnType<typeof paintedPhotos> }) {
  const appearance = useAppearance();
  return (
    <ZvPhotoScope images={use(images)} channels={phone}>
      <Specimen title="صفحهٔ کالا: از پیش‌نمایش تا عکس کامل">
        <Page fullUrl={at('large')} />
        <SwitchTile
          title="نشان فروشگاه روی عکس"
          checked={appearance?.showDiagonalMark ?? false}
          onChange={(value) => void appearance?.setDiagonalMark(value)}
        />
        <Page fullUrl={at('waiting')} />
        <Page fullUrl={at('halfway')} />
        <Page url={at('preparing')} />
        <Page url={at('halfway')} />
      </Specimen>
      <Specimen title="صفحهٔ کالا: خطا">
        {refusals.map((status) => (
          <Page key={status} fullUrl={at(`refused-${status}`)} />
        ))}
        <Page url={at('refused-503')} />
      </Specimen>
      <Specimen title="کارت کالا" row>
        <Card />
        <Card fit="cover" />
        <Card url={at('waiting')} />
        <Card url={at('waiting')} fit="cover" />
        <Card url={at('halfway')} />
        {refusals.map((status) => (
          <Card key={status} url={at(`refused-${status}`)} />
        ))}
        <Card url={at('refused-503')} width={200} height={190} />
        {['refused-503', 'halfway'].map((name) => (
          <Card key={name} url={at(name)} width={104} height={108} />
        ))}
        <Card url={at('refused-404')} width={76} height={76} compactFeedback />
        <Card photoStage={ProductPhotoStage.processing} compactStatus />
        <Card url={undefined} fit="cover" placeholder />
      </Specimen>
      <Specimen title="جاهای دیگر" row>
        <ZvImage url={at('small')} width={64} height={64} radius={8} />
        <ZvImage url={at('waiting')} width={160} />
        <ZvImage url={at('halfway')} width={160} />
        <ZvImage url={at('small')} fullUrl={at('halfway')} width={200} />
        <ZvImage url={at('refused-404')} width={200} />
        <ZvImage url={at('refused-404')} width={64} height={64} compactFeedback />
        <ZvMissingPhotoMark size={92} />
      </Specimen>
    </ZvPhotoScope>
  );
}

function Page(props: ZvImageProps) {
  // Props are spread last and replace these defaults. A sample with just `fullUrl` therefore keeps
  // the small photo as its `url`.
  return <ZvImage url={at('small')} height={220} radius={18} matte gallery {...props} />;
}

function Card(props: ZvImageProps) {
  // An explicit `url={undefined}` also replaces the default, which is how the placeholder sample
  // gets no address. Leaving `url` out shows the small photo instead.
  return <ZvImage url={at('small')} width={150} height={120} radius={12} gallery card {...props} />;
}
