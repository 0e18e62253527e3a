/*
 * Drives one phone and the sample shop through 1500 seeded random steps while writes fail,
 * requests or answers get lost, the clock jumps and the application restarts. The hook on outgoing
 * requests notes breaches as they happen. A calm ending then lets the last request settle, and the
 * shop's own count is held against the answers it gave.
 */
import { expect, test } from 'vitest';
import { Chance } from '../../../tools/faults/chance.ts';
import { ConnectionError } from '../../base/errors.ts';
import { ContentDemandScene } from './content-demand-scene.testing.ts';

const hour = 3_600_000;

test('no request is lost, doubled or changed, whatever breaks at whatever moment', async () => {
  const chance = new Chance(7);
  const scene = new ContentDemandScene();
  const { contentRequests, catalog, switches } = scene.shop;
  const product = catalog.examples.noPhoto;
  /** Every request that has left the phone, in order. */
  const bodies = new Map<string, string>();
  const faults: string[] = [];

  scene.onRequest = async (name, ask) => {
    if (name === 'request') {
      // The scene records a request before it calls this hook, so the last one sent is the one
      // being handled.
      const { body } = scene.sent.at(-1) ?? {};
      const id = String(body?.intent_id);
      const text = JSON.stringify(body);
      const last = [...bodies.keys()].at(-1);
      if (bodies.has(id) && bodies.get(id) !== text) faults.push(`${id} was changed`);
      // A new id may leave only once the shop has answered the one before it.
      if (!bodies.has(id) && last && !contentRequests.answered(last)) faults.push(`${last} was given up`);
      bodies.set(id, text);
    }
    if (chance.happens(0.2)) throw new ConnectionError('The request was lost');
    const answer = await ask();
    // Here the shop has already taken the request, so only a repeat under the same id avoids a
    // second one.
    if (chance.happens(0.3)) throw new ConnectionError('The answer was lost');
    return answer;
  };
  const tap = (): Promise<void> => {
    const { hasIntent, canRequestAgain } = scene.controller.forProduct(product);
    if (canRequestAgain) return scene.controller.requestAgain(product);
    return hasIntent ? scene.controller.recover(product) : scene.controller.request(product);
  };
  for (let step = 0; step < 1500; step++) {
    if (chance.happens(0.2)) scene.failingWrites = 1;
    if (chance.happens(0.1)) switches.set('content_gap_resolved', 1);
    if (chance.happens(0.1)) switches.set('content_rate_limited', 1);
    if (chance.happens(0.3)) scene.later(chance.happens(0.3) ? 25 * hour : hour);
    if (chance.happens(0.7)) await scene.present(product, { page: {} });
    const tapped = tap();
    // The tap isn't awaited in this branch: after the restart, what the old run waits for never
    // comes.
    if (chance.happens(0.3)) {
      // The phone dies somewhere on the way.
      for (let turn = chance.below(120); turn > 0; turn--) await null;
      await scene.restart().initialize();
    } else await tapped;
  }
  scene.onRequest = (_, ask) => ask();
  scene.failingWrites = 0;
  switches.clear();
  scene.later(hour);
  await scene.restart().initialize();
  await scene.present(product);
  if (scene.controller.forProduct(product).status !== 'admitted') await tap();

  expect(faults).toEqual([]);
  expect(scene.controller.forProduct(product).status).toBe('admitted');
  const answers = [...bodies.keys()].map((id) => contentRequests.answered(id)?.answer);
  const taken = answers.filter((answer) => answer?.admission_state === 'committed');
  // Without a floor, a run in which hardly anything got through would pass too.
  expect(taken.length).toBeGreaterThan(50);
  // The shop never had to tell two requests of one day apart.
  expect(contentRequests.count(product)).toBe(taken.length);
});
