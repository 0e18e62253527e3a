import { useMemo } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { Page } from '../../../app-state/page.ts';
import { showAccountMerge } from '../../account-merge/view/show-account-merge.ts';
import { useProductContext } from '../../product-actions/view/use-product-context.tsx';
import { requireSignedIn } from '../../sign-in/view/require-signed-in.ts';

/** How the account tab leads on. */
export interface AccountWays {
  open(page: Page): void;
  /** For pages that belong to an account: after the sign-in page if need be. */
  openPrivate(page: Page): void;
  signIn(): void;
  followMerge(): void;
}

export function useAccountWays(): AccountWays {
  const hub = useAppState();
  const context = useProductContext();
  return useMemo(() => {
    const open = (page: Page) => void context.pages.open(page);
    const openPrivate = async (page: Page) => {
      if ((await requireSignedIn(context, hub)) && context.mounted) open(page);
    };
    return {
      open,
      openPrivate: (page) => void openPrivate(page),
      signIn: () => void requireSignedIn(context, hub),
      followMerge: () => void showAccountMerge(context, hub),
    };
  }, [hub, context]);
}
