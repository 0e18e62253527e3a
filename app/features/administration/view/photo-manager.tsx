/*
 * Draws the dialog around one PhotoManagerState, which holds the draft, the shown panel, the step
 * and the messages. The state is made from the inputs and started with run(); the panels then
 * change its draft, and Actions leads from editing to confirming and on to run({ save: true }).
 * Header, Notice and Actions read the same state object and are redrawn because PhotoManager
 * listens to it. Once allowed is false, the body gives way to a notice, while title and close
 * button stay.
 */
import { useLayoutEffect, useRef } from 'react';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { ModalTitle } from '../../../toolkit/overlays/modal-frame.tsx';
import { useBackGuard } from '../../../toolkit/pages/page-stack-view.tsx';
import { useNextStep } from '../../../toolkit/pages/use-next-step.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { photoRoles } from '../photo-candidate.ts';
import { PhotoConfirmation } from './photo-confirmation.tsx';
import styles from './photo-manager.module.css';
import { type PhotoManagerInputs, PhotoManagerState } from './photo-manager-state.ts';
import { roleNames } from './photo-manager-words.ts';
import { PhotoPanel } from './photo-panel.tsx';
import { PhotoPriorityPanel } from './photo-priority-panel.tsx';

/** The dialog in which the shop's own people choose and arrange the photos of a product. */
export function PhotoManager({ inputs, onClose }: { inputs: PhotoManagerInputs; onClose: () => void }) {
  const context = useViewContext();
  // The promise of run() is not waited for here: how far it has come is seen in busy, step and
  // message.
  const state = usePageData(
    () => new PhotoManagerState(inputs, context),
    (manager) => void manager.run(),
    [],
  );
  // The result is not used; the call is there so that the dialog is drawn again when the
  // controller changes, and not just when the state does.
  useListenable(inputs.controller);
  const { busy, panel: shown, step, allowed } = useListenable(state);
  const confirming = step.kind === 'confirm';
  // The guard reads state.busy when it is asked, not the value from the last drawing, which may be
  // out of date by then.
  useBackGuard(() => state.busy);
  const title = shown === 'priority' ? 'اولویت عکاسی' : 'مدیریت تصاویر';
  const panel = useRef<HTMLDivElement>(null);
  // The step counts as 0 while editing and 1 while confirming, and its name goes along. A test
  // expects a group with the name of the final step to have the focus once confirming begins.
  useNextStep(panel, Number(confirming), confirming ? 'تأیید نهایی' : title);
  useLayoutEffect(() => {
    // This is the root element of Header, so Header must stay directly before the panel. Without a
    // panel, as when access has ended, nothing is scrolled. The effect runs before painting, so
    // the jump isn't seen.
    const head = panel.current?.previousElementSibling;
    // A head that can scroll away makes room for the last look.
    if (confirming && head && getComputedStyle(head).position !== 'sticky') panel.current?.scrollIntoView();
  }, [confirming]);
  return (
    <div className={styles.around}>
      <div className={styles.dialog}>
        <div className={styles.title}>
          <ModalTitle>{title}</ModalTitle>
          <IconButton icon="close" label="بستن" busy={busy} onClick={onClose} />
        </div>
        <div className={styles.progress}>{busy && <LinearProgress label="در حال هماهنگی با فروشگاه" />}</div>
        {allowed ? (
          <>
            <div className={styles.room}>
              <Header state={state} />
              <div ref={panel}>
                {confirming ? (
                  <PhotoConfirmation state={state} />
                ) : shown === 'priority' ? (
                  <PhotoPriorityPanel state={state} />
                ) : (
                  <PhotoPanel state={state} role={shown} />
                )}
              </div>
            </div>
            <Actions state={state} />
          </>
        ) : (
          <p className={styles.notAllowed}>نشست مدیریت تغییر کرد. دوباره دسترسی را بررسی کنید.</p>
        )}
      </div>
    </div>
  );
}

function Header({ state }: { state: PhotoManagerState }) {
  // Read directly from the state, without listening here. The prop is the same object at every
  // drawing, so wrapping this component in memo would leave it with old values.
  const { inputs, busy, panel, step } = state;
  // While the account has to be confirmed the tabs are locked, and the button for loading again
  // gives way to the one for Google, if that is configured.
  const isUnproven = step.kind === 'prove';
  // 21 is one and a half times 14: text scaled to exactly 21 still keeps the two-line limit, and
  // larger text loses it. When false, the attribute below becomes undefined and is left out;
  // data-large="false" would still match a style that asks for its presence.
  const isLarge = useScaledText(14) > 21;
  return (
    <div className={styles.header} data-large={isLarge || undefined}>
      {/* With large text the part number, at its end, takes more lines than that. */}
      <ZvProductName text={inputs.productName} {...(!isLarge && { maxLines: 2 })} className={styles.name} />
      <p className={styles.code}>{`کد کالا  \u2066${inputs.owner.productCode}\u2069`}</p>
      <div className={styles.tabs} data-hidden={step.kind === 'confirm' || undefined}>
        {([...photoRoles, 'priority'] as const).map((name) => (
          <Chip
            key={name}
            selected={panel === name}
            disabled={busy || isUnproven}
            onPress={() => state.tab(name)}
          >
            {name === 'priority' ? 'اولویت عکاسی' : roleNames[name]}
          </Chip>
        ))}
      </div>
      <Notice state={state} />
      {isUnproven && state.googleConfigured && (
        <Button variant="tonal" busy={busy} onClick={() => void state.confirmAccount()}>
          تأیید مجدد با گوگل
        </Button>
      )}
      {state.isOutdated && !isUnproven && (
        <Button variant="tonal" icon="refresh" busy={busy} onClick={() => void state.run()}>
          دریافت دوباره
        </Button>
      )}
    </div>
  );
}

function Notice({ state }: { state: PhotoManagerState }) {
  const { message, news, draft, onPriority } = state;
  // A draft not yet loaded has no valid to read and isn't called invalid. On the priority tab the
  // draft's choices don't matter, so nothing is said of them there.
  const isInvalid = !onPriority && draft?.valid === false;
  const notice = useRef<HTMLDivElement>(null);
  // Where there is little room the head scrolls away.
  useLayoutEffect(() => {
    // 'nearest' leaves the page alone when the notice is already in view. If there is news and a
    // message at once, the news is what is shown. The status element itself stays when empty, so
    // that a screen reader knows it before its text changes.
    if (message !== undefined || news || isInvalid) notice.current?.scrollIntoView({ block: 'nearest' });
  }, [message, news, isInvalid]);
  return (
    <div ref={notice} role="status" className={styles.notice}>
      {news ? (
        'انتخاب سایت تغییر کرده است. پیش از ثبت، تغییرهای تازه را بررسی کنید.'
      ) : message ? (
        <span className={styles.message}>{message}</span>
      ) : (
        isInvalid && 'انتخاب ناموجود را حذف کنید یا تصویر دیگری انتخاب کنید.'
      )}
    </div>
  );
}

function Actions({ state }: { state: PhotoManagerState }) {
  const { busy, step, news, canSave } = state;
  const confirming = step.kind === 'confirm';
  // With no change, no news and no confirming there is nothing to decide, so the row is left out.
  // It also goes while busy, which keeps a second save from being pressed during the first.
  if (busy || step.kind === 'prove' || !(state.changed || news || confirming)) return null;
  // Saving takes two presses: confirm(true) opens the last look, and there run({ save: true })
  // sends it. News comes before both: even while confirming, the second button becomes the review,
  // so a draft can't be sent from here until the news is dealt with.
  return (
    <div className={styles.actions}>
      {confirming ? (
        <Button variant="text" onClick={() => state.confirm(false)}>
          بازگشت
        </Button>
      ) : (
        <Button variant="text" decisive onClick={() => state.discard()}>
          حذف تغییرهای من
        </Button>
      )}
      {news ? (
        <Button onClick={() => state.review()}>بررسی تغییرهای تازه</Button>
      ) : confirming ? (
        <Button decisive disabled={!canSave} onClick={() => void state.run({ save: true })}>
          تأیید و ثبت
        </Button>
      ) : (
        <Button disabled={!canSave} onClick={() => state.confirm(true)}>
          {state.onPriority ? 'ثبت اولویت' : 'ثبت تغییرها'}
        </Button>
      )}
    </div>
  );
}
