/*
 * Decides whether the card that asks for a phone is shown, and connects its callbacks to the phone
 * sign-in and the account merge.
 */
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { showAccountMerge } from '../../account-merge/view/show-account-merge.ts';
import { showPhoneAccountSignIn } from '../../sign-in/view/show-phone-account-sign-in.ts';
import { needsPhone } from './needs-phone.ts';
import { PhoneCompletionCard } from './phone-completion-card.tsx';

/** The card that asks for a phone, as long as the shop wants one for the account. */
export function PhoneCompletion({ onVerified }: { onVerified?: () => void }) {
  const hub = useAppState();
  const context = usePageContext();
  // Both answers come from one selector on the hub, so the card goes away once needsPhone turns
  // false.
  const { isWanted, canMerge } = useHub((hub) => ({
    isWanted: needsPhone(hub),
    canMerge: hub.capability('account_merge'),
  }));
  if (!isWanted) return null;
  // Without the merge capability onMerge is undefined. onVerified is spread in only when given, so
  // its key is absent otherwise.
  return (
    <PhoneCompletionCard
      onSignInPhone={(phone) => showPhoneAccountSignIn(context, hub.auth, phone)}
      onMerge={canMerge ? () => showAccountMerge(context) : undefined}
      {...(onVerified && { onVerified })}
    />
  );
}
