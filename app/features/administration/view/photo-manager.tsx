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
  const state = usePageData(
    () => new PhotoManagerState(inputs, context),
    (manager) => {
      void manager.run();
      return manager.follow();
    },
    [],
  );
  useListenable(inputs.controller);
  const { busy, onPriority, isOpen, confirming } = useListenable(state);
  useBackGuard(() => state.busy);
  const title = onPriority ? 'اولویت عکاسی' : 'مدیریت تصاویر';
  const panel = useRef<HTMLDivElement>(null);
  useNextStep(panel, Number(confirming), confirming ? 'تأیید نهایی' : title);
  useLayoutEffect(() => {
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
        <div className={styles.progress}>
          {state.isWaiting && <LinearProgress label="در حال هماهنگی با فروشگاه" />}
        </div>
        {isOpen ? (
          <>
            <div className={styles.room}>
              <Header state={state} />
              <div ref={panel}>
                {confirming ? (
                  <PhotoConfirmation state={state} />
                ) : onPriority ? (
                  <PhotoPriorityPanel state={state} />
                ) : (
                  <PhotoPanel state={state} />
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
  const { inputs, busy, awaitsRight, reauth, onPriority, confirming } = state;
  const isLarge = useScaledText(14) > 21;
  return (
    <div className={styles.header} data-large={isLarge || undefined}>
      {/* With large text the part number, at its end, takes more lines than that. */}
      <ZvProductName text={inputs.productName} {...(!isLarge && { maxLines: 2 })} className={styles.name} />
      <p className={styles.code}>{`کد کالا  \u2066${inputs.owner.productCode}\u2069`}</p>
      <div className={styles.tabs} data-hidden={confirming || undefined}>
        {photoRoles.map((role) => (
          <Chip
            key={role}
            selected={!onPriority && state.role === role}
            disabled={busy || reauth}
            onPress={() => state.tab(role)}
          >
            {roleNames[role]}
          </Chip>
        ))}
        <Chip selected={onPriority} disabled={busy || reauth} onPress={() => state.tab(undefined)}>
          اولویت عکاسی
        </Chip>
      </div>
      <Notice state={state} />
      {reauth && state.googleConfigured && (
        <Button variant="tonal" busy={busy} onClick={() => void state.confirmAccount()}>
          تأیید مجدد با گوگل
        </Button>
      )}
      {state.stale && !reauth && (
        <Button variant="tonal" icon="refresh" busy={busy || awaitsRight} onClick={() => void state.run()}>
          دریافت دوباره
        </Button>
      )}
    </div>
  );
}

function Notice({ state }: { state: PhotoManagerState }) {
  const { message, fresh, draft, onPriority } = state;
  const isInvalid = !onPriority && draft?.valid === false;
  const notice = useRef<HTMLDivElement>(null);
  // Where there is little room the head scrolls away.
  useLayoutEffect(() => {
    if (message !== undefined || fresh || isInvalid) notice.current?.scrollIntoView({ block: 'nearest' });
  }, [message, fresh, isInvalid]);
  return (
    <div ref={notice} role="status" className={styles.notice}>
      {fresh && !onPriority ? (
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
  const { busy, reauth, onPriority, confirming, canSave } = state;
  const fresh = onPriority ? undefined : state.fresh;
  if (busy || reauth || !(state.changed || fresh || confirming)) return null;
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
      {fresh ? (
        <Button onClick={() => state.review()}>بررسی تغییرهای تازه</Button>
      ) : confirming ? (
        <Button
          decisive
          disabled={!canSave}
          busy={state.isRenewed}
          onClick={() => void state.run({ save: true })}
        >
          تأیید و ثبت
        </Button>
      ) : (
        <Button disabled={!canSave} onClick={() => state.confirm(true)}>
          {onPriority ? 'ثبت اولویت' : 'ثبت تغییرها'}
        </Button>
      )}
    </div>
  );
}
