/*
 * Draws the shelf of stories in a browser page and follows it, and the viewer it opens, while time
 * runs out. Each test goes through `show`, which reads the feed as of noon and hands the shelf and
 * the photos one fake clock, so a story ends when the test advances that clock. The element checks
 * are awaited because a redraw may come a little after the clock has moved.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { PublicImages } from '../../../data/images/public-images.ts';
import { ZvPhotoScope } from '../../../design/photos/photo-scope.tsx';
import {
  ScriptedPhotoServer,
  TextPictureDecoder,
} from '../../../design/photos/scripted-photo-server.testing.ts';
import { listen } from '../../../toolkit/heard.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { ProductStory } from '../product-story.ts';
import { ZvProductStories } from './product-stories.tsx';
import { minute, noon, storyEntry } from './story-scene.testing.ts';
import '../../../design/theme/theme.css';

async function show(feed: readonly JsonObject[], device = new TestDevice()) {
  const clock = new FakeClock(noon);
  const images = new PublicImages(new ScriptedPhotoServer(clock).platform, new TextPictureDecoder(), clock);
  const stories = ProductStory.fromFeed(feed, { now: noon });
  // Resolves to a function that does nothing: no test here goes on to a product page.
  const onOpen = async () => () => undefined;
  const page = await renderPage(
    <ZvProductStories stories={stories} onOpen={onOpen} clock={clock} />,
    device,
    (pages) => (
      <TestHub hub={{}}>
        <ZvPhotoScope images={images} channels={{ invoke: async () => true }} clock={clock}>
          {pages}
        </ZvPhotoScope>
      </TestHub>
    ),
  );
  return { ...page, clock, onOpen };
}

/**
 * Hour and minute in UTC on the day of `noon`, so '12:10' is ten minutes after the clock starts.
 * Given to `storyEntry`, it replaces the usual end at 13:00.
 */
const ends = (time: string) => ({ expires_at: `2026-03-21T${time}:00Z` });

test('a story leaves the shelf when its time is over, and the shelf leaves with the last', async () => {
  const { screen, clock } = await show([storyEntry('1', ends('12:10')), storyEntry('2', ends('12:20'))]);
  const story = (title: string) => screen.getByRole('button', { name: `داستان محصول ${title}` });
  await expect.element(story('Story 1')).toBeVisible();
  // The clock now stands exactly on the end, 12:10, and the story must be gone already: the moment
  // of the end is no longer part of its time.
  await clock.advance(10 * minute);
  await expect.element(story('Story 1')).not.toBeInTheDocument();
  await expect.element(story('Story 2')).toBeVisible();
  await clock.advance(10 * minute);
  await expect.element(screen.getByRole('heading')).not.toBeInTheDocument();
});

test('a story ends in time, also when timers stood still while the phone slept', async () => {
  const { screen, clock, device } = await show([storyEntry('1', ends('12:10'))]);
  const story = screen.getByRole('button', { name: 'داستان محصول Story 1' });
  await expect.element(story).toBeVisible();
  device.state = 'paused';
  // Gives the shelf a turn to take in the pause. If pause and return fell into one redraw, the
  // shelf would see no change of state and keep its old timer.
  await clock.advance(0);
  // The time jumps to 12:05 while the timer set at noon has still to wait its ten minutes. Five
  // more minutes are enough only because the return sets a new timer, for 12:10 less 12:05.
  clock.setWallClock(noon + 5 * minute);
  device.state = 'resumed';
  await expect.element(story).toBeVisible();
  await clock.advance(5 * minute);
  await expect.element(story).not.toBeInTheDocument();
});

test('the shopper turns the stories with keys and buttons until the last has ended before her eyes', async () => {
  // Only the second ends early. The others last until 13:00, so the viewer has to tell of the end
  // although there are stories left to show.
  const { screen, clock } = await show([storyEntry('1'), storyEntry('2', ends('12:20')), storyEntry('3')]);
  const heard = listen();
  await screen.getByRole('button', { name: 'داستان محصول Story 1' }).click();
  await expect.poll(() => heard).toContain('Story 1');
  const viewer = screen.getByRole('dialog', { name: 'نگاه نزدیک' });
  await expect.element(viewer.getByText('نگاه نزدیک · 1 از 3')).toBeVisible();
  // The page runs from right to left, so the left arrow goes forward.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(viewer.getByRole('heading', { name: 'Story 2' })).toBeVisible();
  await expect.poll(() => heard).toContain('Story 2');
  await viewer.getByRole('button', { name: 'بعدی' }).click();
  await expect.element(viewer.getByRole('button', { name: 'بعدی' })).toBeDisabled();
  // Back from story 3 to story 2, which must be in view when it ends at 12:20. The key works
  // although the button pressed last is now disabled.
  await userEvent.keyboard('{ArrowRight}');
  await clock.advance(20 * minute);
  await expect.element(screen.getByText('زمان نمایش این نگاه به پایان رسیده است.')).toBeVisible();
  await screen.getByRole('button', { name: 'بستن' }).click();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});

test('on a low phone the whole title stands above the buttons', async () => {
  // Registered before the size changes, so that a failing test also leaves the usual viewport to
  // the next one.
  onTestFinished(() => page.viewport(360, 780));
  await page.viewport(360, 640);
  const title = 'برد توسعه ESP32-S3 با دو درگاه Type-C';
  // The further photo brings the row of photo buttons, and the second story the buttons for
  // turning stories; both take height from the title.
  const photo_frames = ['https://media.zelvora.example/back.webp'];
  const { screen } = await show([storyEntry('1', { title, photo_frames }), storyEntry('2')]);
  await screen.getByRole('button', { name: `داستان محصول ${title}` }).click();
  const edge = (role: 'heading' | 'button', name: string) =>
    screen.getByRole(role, { name }).element().getBoundingClientRect();
  // `edge` measures once and does not wait, so the row of photo buttons has to be there first.
  await expect.element(screen.getByRole('button', { name: 'عکس بعدی' })).toBeVisible();
  expect(edge('heading', title).bottom).toBeLessThan(edge('button', 'مشاهده محصول').top);
});
