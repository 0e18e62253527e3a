/*
 * Gives the account tab its ways to other pages as callbacks bound to the page context and the
 * hub. The promises behind them are discarded, so a caller cannot wait for an outcome.
 */
import { useMemo } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { AccountPage, Page } from '../../../app-state/page.ts';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { showAccountMerge } from '../../account-merge/view/show-account-merge.ts';
import { openPrivate } from '../../sign-in/view/open-private.ts';
import { requireSignedIn } from '../../sign-in/view/require-signed-in.ts';

/** How the account tab leads on. */
export interface AccountWays {
  /**
   * Account pages are excluded by type, so opening one without going through openPrivate does not
   * compile.
   */
  open(page: Exclude<Page, AccountPage>): void;
  /** After the sign-in page if need be. */
  openPrivate(page: AccountPage): void;
  signIn(): void;
  followMerge(): void;
}

export function useAccountWays(): AccountWays {
  const hub = useAppState();
  const context = usePageContext();
  // Callers get the same object back while hub and context stay the same.
  return useMemo(
    () => ({
      open: (page) => void context.pages.open(page),
      // Calls the imported function; the property of the same name is not in scope here.
      openPrivate: (page) => void openPrivate(context, hub, page),
      signIn: () => void requireSignedIn(context, hub),
      followMerge: () => void showAccountMerge(context),
    }),
    [hub, context],
  );
}
