/*
 * Draws the request form behind a session guard, with one controller as the source of what is
 * shown. RequestForm makes the controller, starts it and listens to it; Body then chooses between
 * a spinner, an empty state with another try, the open form and the receipt. Inside the open form
 * the bottom bar, the buttons of a step and the back guard change steps through goTo, while submit
 * sends the draft and leads to the first fault when it is turned down. When the page is left, the
 * controller is paused and flushed.
 */
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvToast, type ZvToastHandle } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import type { ViewContext } from '../../../design/view-context.ts';
import { onLeave } from '../../../platform/follow-state.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { useDevice } from '../../../toolkit/device.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { useBackGuard } from '../../../toolkit/pages/page-stack-view.tsx';
import { useNextStep } from '../../../toolkit/pages/use-next-step.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { contactDefaults } from '../contact-defaults.ts';
import { RequestController } from '../request-controller.ts';
import { RequestDraftStore } from '../request-draft-store.ts';
import { createRequestFilePicker } from '../request-file-picker.ts';
import { AuthRequestGateway } from '../request-gateway.ts';
import { RequestBottomBar } from './request-bottom-bar.tsx';
import styles from './request-form-screen.module.css';
import { RequestReceipt } from './request-receipt.tsx';
import { RequestSteps, StepHeader, stageOf, stepName } from './request-steps.tsx';

/** Three steps to a board made ("pcb") or to parts found ("foreign"). */
export function RequestFormScreen({ form }: { form: 'pcb' | 'foreign' }) {
  return (
    <SessionGuard>
      <RequestForm formType={form} />
    </SessionGuard>
  );
}

function RequestForm({ formType }: { formType: 'pcb' | 'foreign' }) {
  const { auth, platform } = useAppState();
  const device = useDevice();
  const form = usePageData(
    () =>
      new RequestController({
        picker: createRequestFilePicker(platform),
        formType,
        gateway: new AuthRequestGateway(auth),
        contactDefaults: contactDefaults(auth.profile),
        store: new RequestDraftStore(platform.secureStore),
      }),
    (form) => {
      // Runs at two moments, when onLeave reports and when the page data is cleaned up. One visit
      // can bring both, so pause and flush have to bear being called twice.
      const leave = () => {
        form.pause();
        // The phone may refuse; then the draft of a moment ago is what stays.
        form.flush().catch(() => undefined);
      };
      // Following begins before initialize, so that leaving is noticed even while the form is
      // still being fetched.
      const stopFollowing = onLeave(device, leave);
      void form.initialize();
      return () => {
        // Following ends first, so that the signal cannot start another flush after this last one.
        stopFollowing();
        leave();
      };
    },
    [],
  );
  const context = useViewContext();
  // The controller stays the same object while its draft, busy and fieldErrors change. Without
  // this subscription React would see equal props and draw nothing new.
  useListenable(form);
  return (
    <div className={styles.page}>
      <AppBar title={formType === 'pcb' ? 'درخواست ساخت PCB' : 'تأمین قطعات'} />
      <Body form={form} context={context} />
    </div>
  );
}

function Body({ form, context }: Pick<OpenFormProps, 'form' | 'context'>) {
  const { ready, busy, draft, schema, message, formType } = form;
  // Goes to the receipt or to the scroller of the open form, whichever is drawn; it is empty while
  // the form is being fetched.
  const place = useRef<HTMLDivElement>(null);
  const isSubmitted = draft?.state === 'submitted';
  // A draft on stage 1 gives 1, and once submitted gives 'submitted', so the receipt counts as a
  // step of its own although the stage number may not have moved. Until the form is ready there is
  // no step.
  const step = ready && draft ? (isSubmitted ? 'submitted' : draft.stage) : undefined;
  // Has to stand above the early returns, because hooks must run in the same order at each render;
  // hence the fallback to stage 0 while there is no draft.
  useNextStep(place, step, isSubmitted ? 'درخواست شما ثبت شد' : stepName(draft?.stage ?? 0, formType));
  if (!ready || !draft || !schema) {
    return (
      <div className={styles.middle}>
        {busy ? (
          <ZvSpinner size={40} label="در حال دریافت فرم" />
        ) : (
          <ZvEmpty
            icon="cloud_off"
            title="فرم آماده نشد"
            message={message ?? 'برای دریافت فرم، اتصال را بررسی کنید.'}
            actionLabel="تلاش دوباره"
            onAction={() => void form.initialize()}
          />
        )}
      </div>
    );
  }
  if (isSubmitted) return <RequestReceipt place={place} form={form} draft={draft} />;
  return <OpenForm place={place} form={form} context={context} draft={draft} schema={schema} />;
}

type OpenFormProps = {
  /** Holds the present step. */
  readonly place: RefObject<HTMLDivElement | null>;
  /**
   * Readonly only keeps the properties from being assigned here; the controller's methods still
   * change it.
   */
  readonly form: Readonly<RequestController>;
  /** Of the page: when a request is accepted, the form has already made room for the receipt. */
  readonly context: ViewContext;
  readonly draft: NonNullable<RequestController['draft']>;
  readonly schema: NonNullable<RequestController['schema']>;
};

function OpenForm({ place: scroller, form, context, draft, schema }: OpenFormProps) {
  // One set of checks serves all steps, so that goTo can ask for a field on a step that is yet to
  // be drawn.
  const [checks] = useState(() => new FormChecks());
  const warning = useRef<ZvToastHandle>(undefined);
  // Over the receipt there is nothing left to check, whoever has found out.
  useEffect(
    () => () => {
      // The draft is read at clean-up, not at render. If the page is left while the result is
      // still uncertain, the warning stays up.
      if (form.draft?.state === 'submitted') warning.current?.dismiss();
    },
    [form],
  );
  const goTo = useCallback(
    (stage: number, field?: string) => {
      // Focus goes before the stage changes, while the control that has it still stands.
      dropFocus();
      form.stage(stage);
      // The same scroller holds each step and would keep its position, so a new step could open
      // halfway down.
      scroller.current?.scrollTo({ top: 0 });
      // The field belongs to the step that was set just above and exists only once that step is
      // drawn.
      if (field !== undefined) afterFrame(() => checks.showField(field));
    },
    [form, checks, scroller],
  );
  useBackGuard(() => {
    // Read from the controller at the moment of going back, not from the last render. From stage 2
    // this leads to 1, then to 0, where the guard answers false. While busy it still answers true
    // but moves nowhere.
    const { draft, busy } = form;
    if (!draft || draft.locked || draft.stage === 0) return false;
    if (!busy) goTo(draft.stage - 1);
    return true;
  });
  const submit = async () => {
    dropFocus();
    const isAccepted = await form.submit();
    // The page may have been closed during the wait; then there is nowhere to show a toast or
    // scroll.
    if (!context.mounted) return;
    if (isAccepted) {
      ZvToast.show(context, 'درخواست ثبت شد.', { kind: 'success' });
      return;
    }
    if (form.draft?.state === 'uncertain')
      warning.current = ZvToast.show(context, 'نتیجه ثبت درخواست را بررسی کنید.', {
        kind: 'warning',
        key: 'request-submit',
      });
    // The button stands below everything that there is to mend or to read.
    if (form.message !== undefined) scroller.current?.scrollTo({ top: 0 });
    // A Map keeps the order of insertion, so this is the first fault recorded, or undefined when
    // there is none. Showing it waits a frame, for the messages to be drawn, and so comes after
    // the scroll to the top.
    const [fault] = form.fieldErrors.keys();
    if (fault !== undefined) afterFrame(() => showFault(fault));
  };
  /** Leads to what is wrong, or to the list of all that is when that lies on another step. */
  const showFault = (field: string) => {
    // On the review step a fault in 'consent' is shown at its field, but one in 'notes' belongs to
    // stage 1 and leads to the list of errors instead.
    if (stageOf(field) === form.draft?.stage) checks.showField(field);
    else {
      // The review step sets this attribute in request-steps.tsx. If the two names part, nothing
      // fails, but the shopper is no longer led to the list.
      const list = scroller.current?.querySelector('[data-part=errors]');
      list?.scrollIntoView({ block: 'nearest' });
      // Without preventScroll the focus could scroll once more and undo the placing above.
      list?.querySelector('button')?.focus({ preventScroll: true });
    }
  };
  return (
    <>
      <StepHeader stage={draft.stage} formType={form.formType} />
      <div ref={scroller} className={styles.scroller}>
        <ZvReadableColumn>
          <RequestSteps {...{ form, context, draft, schema, checks }} onStage={goTo} />
        </ZvReadableColumn>
      </div>
      <RequestBottomBar
        form={form}
        draft={draft}
        onStage={goTo}
        onSubmit={() => void submit()}
        onResolve={() => void form.resolveSubmission()}
      />
    </>
  );
}
