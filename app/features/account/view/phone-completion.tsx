import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { objectMap } from '../../../base/json.ts';
import { showAccountMerge } from '../../account-merge/view/show-account-merge.tsx';
import { useProductContext } from '../../product-actions/view/use-product-context.tsx';
import { showPhoneAccountSignIn } from '../../sign-in/view/show-phone-account-sign-in.ts';
import { PhoneCompletionCard } from './phone-completion-card.tsx';

/** Stands in the account tab as long as the shop wants a phone for the account. */
export function PhoneCompletion() {
  const hub = useAppState();
  const context = useProductContext();
  const { isWanted, canMerge } = useHub((hub) => ({
    isWanted:
      hub.auth.hasAccount &&
      hub.capability('native_phone_verification') &&
      objectMap(hub.auth.profile.identity).requires_phone_verification === true,
    canMerge: hub.capability('account_merge'),
  }));
  if (!isWanted) return null;
  return (
    <PhoneCompletionCard
      onSignInPhone={(phone) => showPhoneAccountSignIn(context, hub.auth, phone)}
      onMerge={canMerge ? () => showAccountMerge(context, hub) : undefined}
    />
  );
}
