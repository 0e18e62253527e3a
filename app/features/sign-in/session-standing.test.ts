/*
 * Checks each standing of a private page against a signed-in or signed-out base, changed where a
 * case needs it.
 */
import { expect, test } from 'vitest';
import { sessionStanding } from './session-standing.ts';

const signedIn = {
  privateContextAllowed: true,
  mergeNeedsRecovery: false,
  isMiniApp: false,
  hasAccount: true,
  sessionId: 'a',
};
const signedOut = { ...signedIn, hasAccount: false, sessionId: undefined };

// A page opened while signed out has no session to match: `undefined` does not count as equal even
// to the missing id of a signed-out shopper.
test.each([
  ['the session that opened the page', signedIn, 'a', 'open'],
  ['another session', { ...signedIn, sessionId: 'b' }, 'a', 'other-session'],
  ['signed out', signedOut, 'a', 'ended'],
  ['a page opened while signed out, also after a sign-in', signedIn, undefined, 'other-session'],
  ['a page opened while signed out', signedOut, undefined, 'ended'],
  ['a merge to be settled', { ...signedIn, mergeNeedsRecovery: true }, 'a', 'merge-open'],
  ['public browsing only', { ...signedOut, privateContextAllowed: false }, undefined, 'not-active'],
] as const)('%s', (_, auth, opened, standing) => {
  expect(sessionStanding(auth, opened)).toBe(standing);
});
