/*
 * Ties the offer state to the component tree and draws its dialog. The component shows nothing
 * itself: it makes one state, hands it the settings after each render and keeps it attached while
 * mounted. When a release is due, the state calls back to open a dialog route, whose content
 * follows the controller and answers through `route.close`, true to go on and false for later.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import { persianDigits } from '../../../base/digits.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { AlertDialog, dialogRoute } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { BackgroundUpdateStatus, UpdateCandidate } from '../background-update-status.ts';
import { isVersionName } from '../installed-app-version.ts';
import { awaitsDownload, type DirectOfferSettings, DirectUpdateOfferState } from './direct-offer.ts';

/** Offers a new release to whoever uses the store, beside which it stands. */
export function DirectUpdateOffer({
  navigator,
  enabled,
  preferences,
  controller,
  onDownload,
}: DirectOfferSettings & {
  /** The pages whose first one is the store. */
  navigator: PageStackController;
}) {
  const place = usePlace();
  const settings = { enabled, preferences, controller, onDownload };
  // Made once, with the navigator and place of the first render. Later settings arrive through
  // `update`; the navigator has to stay the same while this is mounted.
  const [state] = useState(() => {
    // `offer` appears within its own arguments, which works because the dialog is drawn only after
    // the constructor has returned.
    const offer: DirectUpdateOfferState = new DirectUpdateOfferState(
      settings,
      navigator,
      place,
      (candidate) =>
        navigator.open(
          dialogRoute<boolean>({
            view: (route) => <OfferDialog offer={offer} candidate={candidate} route={route} />,
          }),
        ),
    );
    return offer;
  });
  // Also when the application has come to the front.
  useLayoutEffect(() => state.update(settings));
  // Runs after the layout effect, so the state has the latest settings when it begins to watch.
  useEffect(() => state.attach(), [state]);
  return null;
}

function OfferDialog({
  offer,
  candidate,
  route,
}: {
  offer: DirectUpdateOfferState;
  candidate: UpdateCandidate;
  route: StackRoute<boolean>;
}) {
  // Kept from the first render. `isSameTarget` compares it with the controller now in the
  // settings, so the dialog becomes invalid when that is replaced.
  const [controller] = useState(() => offer.controller);
  const { status } = useListenable(controller);
  const isValid = offer.isSameTarget(candidate, controller);
  // The content vanishes in the render that finds it invalid; its route follows a frame later.
  useEffect(() => {
    if (isValid) return;
    // Also from below a page: an empty dialog would be left over the store.
    return afterFrame(() => route.close(false));
  }, [isValid, route]);
  if (!isValid) return null;
  const { versionName, versionCode } = candidate;
  // The two marks keep a name such as 1.4.0 left to right within the Persian sentence. Without a
  // usable name the build number stands alone.
  const name = isVersionName(versionName) ? `\u2066${versionName}\u2069` : '';
  const { body, action } = wordsFor(status);
  return (
    <div data-key="direct-update-offer">
      <AlertDialog
        icon={<Icon name="system_update_alt" size={36} />}
        title="نسخهٔ تازهٔ زلورا"
        actions={
          <>
            <Button variant="text" onClick={() => route.close(false)}>
              بعداً
            </Button>
            <Button
              icon={awaitsDownload(status) ? 'download' : 'mobile_arrow_down'}
              onClick={() => route.close(true)}
            >
              {action}
            </Button>
          </>
        }
      >
        {`نسخهٔ ${name} (ساخت ${persianDigits(String(versionCode))}) ${body}`}
      </AlertDialog>
    </div>
  );
}

function wordsFor(status: BackgroundUpdateStatus): { readonly body: string; readonly action: string } {
  // A verified package comes first, whatever the phase. The words change with the status while the
  // dialog is open.
  if (status.verifiedReady) return { body: 'آمادهٔ نصب است.', action: 'نصب اکنون' };
  return awaitsDownload(status)
    ? {
        body: 'آمادهٔ دریافت است. پس از بررسی فایل، اندروید برای نصب از شما تأیید می‌خواهد.',
        action: 'دریافت اکنون',
      }
    : {
        body: 'در حال دریافت و بررسی است. پس از آماده شدن فایل، پنجرهٔ نصب اندروید باز شود؟',
        action: 'نصب پس از دریافت',
      };
}
