import { useLayoutEffect, useRef, useState } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { ScrollPosition } from '../../../toolkit/lists/scroll-position.ts';
import { showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { useBackGuard, usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import type { AddressDraftConflict } from '../address-draft-conflict.ts';
import { AddressComparison } from './address-comparison.tsx';
import { DiscardQuestion, LeaveQuestion, PendingSaveReview } from './address-dialogs.tsx';
import { AddressFormField } from './address-form-field.tsx';
import { AddressLocationCard } from './address-location-card.tsx';
import { AddressNotice } from './address-notice.tsx';
import styles from './addresses-screen.module.css';
import { AddressesState } from './addresses-state.ts';
import { pickAddressLocation } from './pick-address-location.ts';

interface AddressesScreenProps {
  /** The map of the shop, as the shop describes it. */
  readonly addressMap: unknown;
  /** Shown first: "shipping", else the billing address. */
  readonly section: string;
  /** Points on the map can be set. */
  readonly locations: boolean;
}

/** Form for the profile's billing and shipping address, for a shop without an address book. */
export function AddressesScreen(props: AddressesScreenProps) {
  return (
    <SessionGuard>
      <Addresses {...props} />
    </SessionGuard>
  );
}

function Addresses({ addressMap, section, locations }: AddressesScreenProps) {
  const { auth, platform } = useAppState();
  const context = useViewContext();
  const [checks] = useState(() => new FormChecks());
  const [position] = useState(() => new ScrollPosition());
  const state = usePageData(
    () =>
      new AddressesState({
        auth,
        platform,
        addressMap,
        section,
        locations,
        page: {
          validate: () => {
            const isWell = checks.validate();
            if (isWell) dropFocus();
            return isWell;
          },
          drawn: () => new Promise(afterFrame),
          toast: (message, kind) => void ZvToast.show(context, message, { kind }),
          showTop: () => void position.animateTo(0, 220),
        },
      }),
    (state) => void state.load(),
    [],
  );
  useExit(state);
  const { loading, saving, hasSchema, message } = useListenable(
    state,
    ({ loading, saving, hasSchema, message }) => ({ loading, saving, hasSchema, message }),
  );
  return (
    <div className={styles.page}>
      <AppBar
        title="نشانی‌های من"
        actions={
          <IconButton
            icon="refresh"
            label="به‌روزرسانی نشانی‌ها"
            busy={loading || saving}
            onClick={() => void state.load()}
          />
        }
      />
      <Sections state={state} checks={checks} position={position} isOpen={!loading && hasSchema} />
      {loading && (
        <div className={styles.loading}>
          <ZvSpinner size={36} label="در حال دریافت نشانی‌ها" />
        </div>
      )}
      {!loading && !hasSchema && (
        <ZvEmpty
          icon="location_off"
          title="ویرایش نشانی در دسترس نیست"
          {...(message !== undefined && { message })}
          actionLabel="تلاش دوباره"
          onAction={() => void state.load()}
        />
      )}
    </div>
  );
}

/** Guards the way back: asks what shall become of unsaved work. */
function useExit(state: AddressesState): void {
  const stack = usePageStack();
  const { route } = useRoute();
  const isAsking = useRef(false);
  const ask = async () => {
    isAsking.current = true;
    const wish = await showDialog<'keep' | 'discard'>(stack, {
      view: (dialog) => <LeaveQuestion state={state} onAnswer={(wish) => dialog.close(wish)} />,
    });
    isAsking.current = false;
    if (!wish || !state.active) return;
    try {
      if (wish === 'discard') await state.discardAll();
    } catch {
      return; // the draft tells
    }
    if ((await state.flushAll()) && state.active) route?.close();
  };
  useBackGuard(() => {
    if (isAsking.current) return true;
    if (!state.active || !(state.hasUnsavedWork || state.saving)) return false;
    void ask();
    return true;
  });
}

function Sections({
  state,
  checks,
  position,
  isOpen,
}: {
  state: AddressesState;
  checks: FormChecks;
  position: ScrollPosition;
  isOpen: boolean;
}) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (list.current ? position.attach(list.current) : undefined), [position]);
  return (
    <div ref={list} className={styles.list} data-open={isOpen || undefined}>
      <ZvReadableColumn>
        <Form checks={checks} className={isOpen ? styles.content : ''}>
          {isOpen && <SectionChoice state={state} />}
          <div role="status" aria-atomic="false" className={styles.notices}>
            {isOpen && <Notices state={state} />}
          </div>
          {isOpen && <Section state={state} />}
        </Form>
      </ZvReadableColumn>
    </div>
  );
}

function SectionChoice({ state }: { state: AddressesState }) {
  const { section, saving } = useListenable(state, ({ section, saving }) => ({ section, saving }));
  return (
    <div className={styles.sections}>
      {(['billing', 'shipping'] as const).map((one) => (
        <Chip
          key={one}
          selected={one === section}
          disabled={saving}
          onPress={() => {
            state.section = one;
          }}
        >
          {one === 'billing' ? 'نشانی صورت‌حساب' : 'نشانی تحویل'}
        </Chip>
      ))}
    </div>
  );
}

function Notices({ state }: { state: AddressesState }) {
  const { offline, message } = useListenable(state);
  return (
    <>
      {offline && (
        <AddressNotice icon="cloud_off" title="ادامه بدون اتصال">
          می‌توانید ویرایش را ادامه دهید. پیش از ثبت، آخرین نشانی حساب بررسی می‌شود.
        </AddressNotice>
      )}
      {message !== undefined && (
        <AddressNotice icon="info" title="نیاز به بررسی">
          {message}
        </AddressNotice>
      )}
      <StorageNotice state={state} />
      <PendingSave state={state} />
    </>
  );
}

function Section({ state }: { state: AddressesState }) {
  const stack = usePageStack();
  const { section, draft, saving, canSave } = useListenable(state);
  const discard = async () => {
    const isSure = await showDialog<boolean>(stack, {
      view: (dialog) => (
        <DiscardQuestion
          isPending={draft?.pending !== undefined}
          onAnswer={(isSure) => dialog.close(isSure)}
        />
      ),
    });
    if (isSure && state.active) await state.discard();
  };
  return (
    <>
      {[...(draft?.conflicts.values() ?? [])].map((conflict) => (
        <Conflict key={`${section}.${conflict.field}`} state={state} conflict={conflict} />
      ))}
      <Fields state={state} />
      {draft?.dirty && (
        <p className={styles.note}>
          <Icon name="edit_note" />
          تغییرات هنوز در حساب ثبت نشده‌اند.
        </p>
      )}
      <Button icon="check" busy={saving} disabled={!canSave} onClick={() => void state.save()}>
        {saving ? 'در حال ذخیره…' : 'ذخیره نشانی'}
      </Button>
      {draft?.hasUnsavedWork && (
        <Button variant="text" busy={saving} onClick={() => void discard()}>
          کنار گذاشتن تغییرات این نشانی
        </Button>
      )}
    </>
  );
}

function StorageNotice({ state }: { state: AddressesState }) {
  const { draft, saving } = state;
  if (draft?.error === undefined) return null;
  return (
    <AddressNotice
      icon="sync_problem"
      title="پیش‌نویس ذخیره نشد"
      actions={
        <>
          <Button variant="text" busy={saving} onClick={() => void state.retryStorage()}>
            تلاش دوباره
          </Button>
          {!draft.ready && (
            <Button variant="text" busy={saving} onClick={() => void state.dropStoredDraft()}>
              کنار گذاشتن پیش‌نویس
            </Button>
          )}
        </>
      }
    >
      {draft.error}
    </AddressNotice>
  );
}

function PendingSave({ state }: { state: AddressesState }) {
  const stack = usePageStack();
  const { draft, saving, offline } = state;
  if (!draft?.pending || saving) return null; // it is only now being sent
  const compare = async () => {
    const goesOn = await showDialog<boolean>(stack, {
      view: (dialog) => (
        <PendingSaveReview state={state} draft={draft} onAnswer={(goesOn) => dialog.close(goesOn)} />
      ),
    });
    // A failure shows as the draft's own.
    if (goesOn && state.active) await draft.reviewPendingSave().catch(() => undefined);
  };
  return (
    <AddressNotice
      icon="sync"
      title="نتیجه ذخیره در انتظار بررسی"
      actions={
        <>
          <Button variant="text" onClick={() => void state.load()}>
            بررسی نتیجه ذخیره
          </Button>
          {draft.reviewNeeded && !offline && (
            <Button variant="text" onClick={() => void compare()}>
              مقایسه و ادامه ویرایش
            </Button>
          )}
        </>
      }
    >
      ممکن است نشانی در حساب ثبت شده باشد. بدون بررسی نتیجه، دوباره ارسال نمی‌شود.
    </AddressNotice>
  );
}

function Conflict({ state, conflict }: { state: AddressesState; conflict: AddressDraftConflict }) {
  const { draft, saving } = state;
  const { field, mine, server } = conflict;
  return (
    <Card className={styles.conflict} role="group" aria-label={state.labelOf(field)}>
      <h3>{state.labelOf(field)} تغییر کرده است</h3>
      <AddressComparison
        rows={[
          ['ویرایش شما', mine],
          ['مقدار فعلی حساب', server],
        ]}
      />
      <div className={styles.choices}>
        <Button variant="tonal" busy={saving} onClick={() => void draft?.resolve(field, { keepMine: true })}>
          ویرایش من بماند
        </Button>
        <Button
          variant="outlined"
          busy={saving}
          onClick={() => void draft?.resolve(field, { keepMine: false })}
        >
          مقدار حساب را استفاده کن
        </Button>
      </div>
    </Card>
  );
}

function Fields({ state }: { state: AddressesState }) {
  const { auth } = useAppState();
  const pages = usePages();
  const { draft, saving, location, locations } = state;
  const isOpen = !saving && draft?.ready === true;
  const pick = async () => {
    const session = auth.sessionIdentity;
    const point = await pickAddressLocation(pages, state.addressMap, location);
    if (point && state.active && auth.sessionIdentity === session) draft?.setLocation(point);
  };
  return (
    <>
      {state.fields.map(({ identity, field, controller }) => (
        <AddressFormField
          key={identity}
          field={field}
          enabled={isOpen}
          markRequired={false}
          onChanged={(text) => state.change(field.key, text)}
          {...(controller && { controller })}
        />
      ))}
      {locations && (
        <AddressLocationCard
          location={location}
          onPick={isOpen ? () => void pick() : undefined}
          onClear={isOpen ? () => void draft?.setLocation(undefined) : undefined}
        />
      )}
    </>
  );
}
