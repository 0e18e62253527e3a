/*
 * Binds the merge page to one controller per attempt and turns its buttons into controller calls
 * or visits to other pages. The controller is initialized by usePageData, and its changes redraw
 * the page through useListenable. Proving the phone and signing in both wait for another page: the
 * first ends in a refresh of the same controller, the second in a new attempt.
 */
import { useState } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { useBackGuard, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { GoogleMark } from '../../sign-in/view/google-mark.tsx';
import { IdentityMergePage } from './identity-merge-page.tsx';
import { MergeController } from './merge-controller.ts';

/** Makes one account of the signed-in one and that of a phone. It closes with true when they are one. */
export function AccountMergeScreen() {
  // Another sign-in begins anew: what is shown belongs to the session that was open then.
  const [attempt, setAttempt] = useState(0);
  // A changed key makes React drop the old AccountMerge with its state and mount another, so
  // attempt 0 and attempt 1 never share a controller.
  return <AccountMerge key={attempt} onRestart={() => setAttempt(attempt + 1)} />;
}

function AccountMerge({ onRestart }: { onRestart: () => void }) {
  const hub = useAppState();
  const pages = usePages();
  const { route } = useRoute();
  const controller = usePageData(
    () => {
      const refresh = async () => {
        // The profile goes first, and the cart is synced only if that succeeds: a failure here
        // rejects the whole refresh.
        await hub.auth.refreshProfile();
        await hub.syncCart();
      };
      const vault = hub.platform.secureStore;
      return new MergeController(hub.auth, () => hub.prepareAccountMerge(), refresh, { vault });
    },
    (merge) => void merge.initialize(),
    [],
  );
  useListenable(controller);
  const { model } = controller;
  const close = () => void route?.close(model.phase === 'completed');
  useBackGuard(() => {
    // While a request runs, going back is swallowed. Once completed, it goes through close, so
    // that whoever opened the screen receives true.
    if (controller.busy) return true;
    if (controller.phase !== 'completed') return false;
    close();
    return true;
  });

  const verifyPhone = async () => {
    if (controller.busy || !model.googleProven) return;
    const { result } = pages.open({
      kind: 'phoneVerification',
      mergeReview: true,
      initialPhone: controller.planPhone,
    });
    // Any other result, such as leaving without a proof, keeps the plan as it is.
    if ((await result) === true) await controller.refresh();
  };
  const signIn = async () => {
    await pages.open({ kind: 'login', replacing: true }).closed;
    // The wait may outlast this page, hence the check for disposal; without an account a new
    // attempt would have nothing to begin with.
    if (!controller.disposed && hub.auth.hasAccount) onRestart();
  };
  return (
    <IdentityMergePage
      model={model}
      onRefresh={() => void controller.refresh()}
      onVerifyGoogle={() => void controller.verifyGoogle()}
      onVerifyPhone={() => void verifyPhone()}
      onRecover={() => void controller.recover()}
      onDone={close}
      onConfirm={() => controller.confirm()}
      onRetry={() => void controller.retryOperation()}
      onRevise={() => void controller.reviseRejected()}
      onSignIn={() => void signIn()}
      onDiscardCheckout={() => void controller.discardCheckout()}
      googleIcon={<GoogleMark />}
      clock={hub.auth.shopClock}
    />
  );
}
