/*
 * Tries watchJumps and settleJumps in a real Chromium: first with changes that must stay untold,
 * then with one that must be told. All steps change the same page and add to one list, so their
 * order matters.
 */
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../chromium.ts';
import { settleJumps, watchJumps } from './jumps.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() });
});
afterAll(() => browser.close());

const page = `
  <style>.away { content-visibility: hidden }</style>
  <button>ادامه</button>
  <main style="position: absolute; inset: 100px 0 0"><div id="room"></div><p style="height: 300px">کالا</p></main>
  <aside style="position: absolute; inset: -400px 0 auto; height: 300px">تازه</aside>`;

test('what is pushed away is told, and what has changed out of sight is not', async () => {
  const context = await browser.newContext({ viewport: { width: 360, height: 780 } });
  const jumps: string[] = [];
  // Before the page is opened, because an init script runs only in documents loaded afterwards.
  await watchJumps(context, (jump) => jumps.push(jump));
  const window = await context.newPage();
  await window.goto(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`);
  const change = async (act: (main: HTMLElement, room: HTMLElement) => void) => {
    // The function travels as its source text, so it can use its two arguments but no variable of
    // this test.
    await window.evaluate(`(${act})(document.querySelector('main'), document.querySelector('#room'))`);
    // Three frames outlast the two after which the watcher stops treating something shown again as
    // new.
    await window.evaluate(async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    });
    await settleJumps(window);
  };
  await change(() => {});
  await change((main) => main.classList.add('away'));
  // Out of sight the paragraph sinks by 200; the browser counts that only when the next step shows
  // it.
  await change((_, room) => room.style.setProperty('height', '200px'));
  await change((main) => main.classList.remove('away'));
  // Both in one call, so that they share a frame. The aside comes from off the screen and raises
  // the browser's value, but only the button has moved, and its old and new areas together stay
  // below 0.05 of the screen, which is 14040 of 280800 square pixels.
  await window.evaluate(() => {
    document.querySelector('aside')?.style.setProperty('top', '400px');
    document.querySelector('button')?.style.setProperty('margin-top', '20px');
  });
  await change(() => {});
  expect(jumps).toEqual([]);
  await window.getByRole('button').click();
  await change((_, room) => room.style.setProperty('height', '0'));
  // The paragraph is 300 high and rises by 200: 500/780 of the screen touched, times 200/780
  // moved, is about 0.16.
  expect(jumps).toEqual([expect.stringMatching(/^jump of 0\.\d\d after «ادامه»: «کالا» by -200$/)]);
  await context.close();
});
