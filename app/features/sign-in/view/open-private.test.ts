/*
 * Checks that openPrivate opens one page, not two, when it is pressed twice before the account is
 * restored.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { deferred } from '../../../base/deferred.ts';
import { openPrivate } from './open-private.ts';

test('two presses while nobody knows yet who is signed in open one page', async () => {
  const restored = deferred<void>();
  const auth = { privateContextAllowed: true, hasAccount: false, restoreIfNeeded: () => restored.promise };
  const opened: unknown[] = [];
  const context = {
    mounted: true,
    // Turns false as soon as a page is opened, so the press that comes second finds it false after
    // its wait and opens nothing.
    get isCurrent() {
      return opened.length === 0;
    },
    pages: { open: (page: unknown) => opened.push(page) },
  } as unknown as PageContext;
  const press = () => openPrivate(context, { auth } as AppState, { kind: 'orders' });
  const presses = [press(), press()];
  auth.hasAccount = true;
  restored.resolve();
  await Promise.all(presses);
  expect(opened).toEqual([{ kind: 'orders' }]);
});
