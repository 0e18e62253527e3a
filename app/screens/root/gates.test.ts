/*
 * Runs the real Gates over one object of plain flags and checks which gate it names, whether it
 * locks, and when the welcome may stand in for a check. The tests change the flags and call
 * sync(), as the lock and the memory of earlier gates are refreshed only there. revealStore()
 * needs no sync, since the gates are worked out anew at each read.
 */
import { expect, test, vi } from 'vitest';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { Gates } from './gates.ts';

const calm = {
  welcomed: true,
  requiresUpdate: false,
  accountSuspended: false,
  isHeld: false,
  visitPending: false,
  mandatoryUpdate: false,
  showPendingVisit: true,
  canPop: false,
  routes: [],
};

function open(start: Partial<typeof calm> = {}) {
  // A copy for each call, as set() writes into it and calm must stay as it is for the next test.
  const now = { ...calm, ...start };
  // Getters, so that Gates sees what set() changes later. A held check closes the store but is no
  // verified lock, which is what tells the first check from an update or a suspension.
  const clientSupport = Object.defineProperties(new ChangeNotifier(), {
    ...Object.fromEntries(
      (['requiresUpdate', 'accountSuspended', 'showPendingVisit'] as const).map((name) => [
        name,
        { get: () => now[name] },
      ]),
    ),
    hasVerifiedLock: { get: () => now.requiresUpdate || now.accountSuspended },
    blocksStore: { get: () => now.isHeld || now.requiresUpdate || now.accountSuspended },
  });
  const gates = new Gates({
    hub: { settings: now, clientSupport },
    navigator: now,
    automation: { navigated: false },
    updateService: now,
  } as unknown as ConstructorParameters<typeof Gates>[0]);
  const set = (next: Partial<typeof calm>) => {
    Object.assign(now, next);
    gates.sync();
  };
  return { gates, set };
}

test.each<[string, Partial<typeof calm>, string | undefined, string | undefined, boolean]>([
  ['nothing', {}, undefined, undefined, false],
  ['a version that is no longer served', { requiresUpdate: true, isHeld: true }, 'update', undefined, true],
  ['a suspended account', { accountSuspended: true }, 'suspended', undefined, true],
  ['the first check of the version', { isHeld: true }, 'checking', undefined, true],
  [
    'the first check, for who reads the welcome',
    { isHeld: true, welcomed: false },
    undefined,
    undefined,
    true,
  ],
  ['an update that must be installed', { mandatoryUpdate: true }, undefined, 'install', true],
  ['an update being looked at', { visitPending: true }, undefined, 'checking', true],
  [
    'the same, for who was here lately',
    { visitPending: true, showPendingVisit: false },
    undefined,
    undefined,
    false,
  ],
  ['the same, below another gate', { visitPending: true, requiresUpdate: true }, 'update', undefined, true],
])('%s is in the way', (_, start, support, visit, locked) => {
  const { gates } = open(start);
  // The constructor looks at clientSupport alone; without this call a pending visit or a mandatory
  // update would not lock yet.
  gates.sync();
  expect([gates.support, gates.visit, gates.isLocked]).toEqual([support, visit, locked]);
  expect(gates.isClear).toBe(!locked);
});

test('once a gate was there, the welcome no longer stands in for one', () => {
  const { gates, set } = open({ welcomed: false });
  set({ isHeld: true });
  expect(gates.support).toBeUndefined();
  // This sync makes the gate remembered for good. isHeld is still true afterwards, so lifting the
  // update leaves 'checking' where there was undefined before.
  set({ requiresUpdate: true });
  set({ requiresUpdate: false });
  expect(gates.support).toBe('checking');
});

test('a link shows the store to who has not been welcomed', () => {
  const { gates } = open({ welcomed: false, isHeld: true });
  const told = vi.fn();
  gates.addListener(told);
  expect(gates.showsStore).toBe(false);
  gates.revealStore();
  gates.revealStore();
  expect([gates.showsStore, gates.support, told.mock.calls.length]).toEqual([true, 'checking', 1]);
});
