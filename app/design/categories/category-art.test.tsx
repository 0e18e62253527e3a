import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { WorkerPictureDecoder } from '../../data/images/picture-decoder.ts';
import { PublicImages } from '../../data/images/public-images.ts';
import { Category } from '../../domain/category.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { ZvPhotoScope } from '../photos/photo-scope.tsx';
import { ScriptedPhotoServer } from '../photos/scripted-photo-server.testing.ts';
import { ZvCategoryArt } from './category-art.tsx';
import '../theme/theme.css';

test("the application's own picture needs no download; the shop's takes the place of what stood in", async () => {
  const media = 'https://media.zelvora.example/2024/05';
  const clock = new FakeClock();
  const server = new ScriptedPhotoServer(clock);
  // A blank canvas turned into a real image file, so that the decoder has something valid to work
  // on.
  const drawing = await new OffscreenCanvas(300, 300).getContext('2d')?.canvas.convertToBlob();
  server.answer(`${media}/new.webp`, {
    headAfter: 1,
    chunks: [new Uint8Array((await drawing?.arrayBuffer()) ?? [])],
  });
  server.answer(`${media}/lost.webp`, { status: 404 });
  const images = new PublicImages(server.platform, new WorkerPictureDecoder());
  const boards = { id: 186, slug: 'arduino-boards' };
  // The order matters: the lists expected below name the boxes in this order, first three with
  // carried art, then three without.
  const looks: readonly JsonObject[] = [
    { ...boards, image: { src: `${media}/zelvora-category-186-f0ed1510e688.webp` } },
    { ...boards, image: { src: `${media}/new.webp` } },
    { ...boards, image: { src: `${media}/lost.webp` } },
    { id: 9, image: { src: `${media}/new.webp` } },
    { id: 9, image: { src: `${media}/lost.webp` } },
    { id: 9 },
  ];
  const { screen } = await renderPage(
    <ZvPhotoScope images={images} channels={{ invoke: async () => null }}>
      <div data-testid="art">
        {looks.map(Category.fromJson).map((category) => (
          <ZvCategoryArt key={`${category.id} ${category.image}`} category={category} size={60} />
        ))}
      </div>
    </ZvPhotoScope>,
  );
  const shown = () =>
    [...screen.getByTestId('art').element().children].map((box) => box.firstElementChild?.localName);
  // Polled because the component that draws the picture is itself loaded lazily.
  await expect.poll(shown).toEqual(['img', 'img', 'img', 'svg', 'svg', 'svg']);
  // Decoding takes real time while the server goes by the fake clock, so the clock is moved a step
  // at each attempt until both are through.
  await vi.waitFor(async () => {
    await clock.advance(1);
    // Only the two boxes with `new.webp` change. Those with `lost.webp` keep what stood in for it.
    expect(shown()).toEqual(['img', 'canvas', 'img', 'canvas', 'svg', 'svg']);
  }, 30_000);
  // Compared as sets, since two boxes share each address. The address that equals the carried
  // picture must not appear.
  expect(new Set(server.asked)).toEqual(new Set([`${media}/new.webp`, `${media}/lost.webp`]));
  const [own] = screen.getByTestId('art').element().querySelectorAll('img');
  // An `img` element exists even if its file fails to load; a natural width of 180 shows that it
  // did load.
  await expect.poll(() => own?.naturalWidth).toBe(180);
});
