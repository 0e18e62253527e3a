/*
 * Checks how the badge test's state follows the phone, with a scripted channel and a clock that
 * moves only when told. `open` fills the script and starts the state, which asks at once; `asked`
 * records every method called, so the tests can count questions as well as compare the status.
 */
import { beforeEach, expect, test } from 'vitest';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import { type ApplicationState, HostError, NoHandlerError, type Platform } from '../../platform/platform.ts';
import { LauncherBadgeState } from './launcher-badge-state.ts';

class Phone extends ValueNotifier<ApplicationState> {
  get state(): ApplicationState {
    return this.value;
  }
}

let clock: FakeClock;
let device: Phone;
let answers: (string | Error)[];
let asked: string[];

beforeEach(() => {
  clock = new FakeClock();
  device = new Phone('resumed');
  answers = [];
  asked = [];
});

async function open(...given: (string | Error)[]): Promise<LauncherBadgeState> {
  answers = given;
  const channels = {
    invoke: async (_: string, method: string) => {
      asked.push(method);
      // Once the script is used up, the phone says "idle".
      const answer = answers.shift() ?? 'idle';
      if (answer instanceof Error) throw answer;
      return answer;
    },
  };
  const state = new LauncherBadgeState({ channels, device } as unknown as Platform, clock);
  state.start();
  // Lets the first question finish. Until then the state is busy and would ignore a further run.
  await settle();
  return state;
}

test.each([
  [new NoHandlerError('zelvora/push', 'badgeDemoStatus'), 'unsupported'],
  [new HostError('broken'), 'error'],
  ['permission', 'permission'],
])('the answer %s means %s', async (answer, status) => {
  expect((await open(answer)).status).toBe(status);
});

test('a running test is asked about when the phone has ended it, unless the shopper was earlier', async () => {
  const state = await open('idle', 'active', 'idle', 'active', 'idle');
  await state.run('badgeDemoStart');
  await clock.advance(90_000);
  // Two questions so far: the one at the start and badgeDemoStart. At 90 seconds the timer, set to
  // 91, hasn't fired.
  expect([state.status, asked.length]).toEqual(['active', 2]);
  await clock.advance(1_000);
  await settle();
  expect([state.status, asked.at(-1), asked.length]).toEqual(['idle', 'badgeDemoStatus', 3]);
  await state.run('badgeDemoStart');
  await state.run('badgeDemoStop');
  await clock.advance(200_000);
  // Start and stop make five. Stopping cancelled the timer, so 200 more seconds add nothing.
  expect([state.status, asked.length]).toEqual(['idle', 5]);
});

test('who comes back from the phone’s settings sees what holds now', async () => {
  const state = await open('permission', 'idle');
  device.value = 'paused';
  device.value = 'resumed';
  await settle();
  expect(state.status).toBe('idle');
  state.dispose();
  device.value = 'inactive';
  device.value = 'resumed';
  // One question from the start and one from the first return; after dispose a return asks
  // nothing.
  expect(asked.length).toBe(2);
});
