/*
 * Draws the dialog in which a title or a rate is corrected. One StoreValueEditorState does the
 * reading, checking and writing; the components redraw on its notifications and pass typing and
 * presses back to it. Its step chooses both the label of the main button and the content: fields,
 * comparison or a note about an open edit. The main button calls proceed at every step, so what a
 * press does is decided in the state. The caller's promise gets true from the state after a
 * success and false from the close button.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { moneyText } from '../../../domain/currency.ts';
import type { Platform } from '../../../platform/platform.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import { useNextStep } from '../../../toolkit/pages/use-next-step.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { NativeManagement } from '../native-management.ts';
import type { ManagedValue } from './managed-value.ts';
import styles from './store-value-editor.module.css';
import { type EditorStep, StoreValueEditorState } from './store-value-editor-state.ts';

interface EditorProps {
  readonly auth: AuthController;
  readonly value: ManagedValue;
  /** The sign-in in which the editor is opened. */
  readonly sessionId: string;
  /**
   * The store goes to the management object; the device tells the state whether the app is in the
   * foreground when a recheck is due.
   */
  readonly platform: Pick<Platform, 'secureStore' | 'device'>;
}

/** Lets an administrator correct a value; true when the shop has confirmed the new one. */
export function showStoreValueEditor(
  stack: PageStackController,
  props: EditorProps,
): Promise<boolean | undefined> {
  // The answer may also be undefined, so a caller should test for true before it counts the value
  // as changed.
  return showDialog<boolean>(stack, {
    dismissible: false,
    view: (route) => <StoreValueEditor {...props} route={route} />,
  });
}

function StoreValueEditor({
  auth,
  value,
  sessionId,
  platform,
  route,
}: EditorProps & { route: StackRoute<boolean> }) {
  const state = usePageData(
    () => {
      const management = new NativeManagement(auth, platform.secureStore);
      const { device } = platform;
      // No clock is given, so the rechecks run on the system clock.
      return new StoreValueEditorState({ auth, value, sessionId, management, device, route });
    },
    (editor) => {
      // The state begins at 'read', so this loads the value. Nothing needs to wait for it: a
      // failed request ends up as a message and a step in the state.
      void editor.proceed();
      // Handed over as a function, so that the guard sees whether a request is running at that
      // moment, not whether one was at opening.
      return route.guard(() => editor.busy);
    },
    [],
  );
  // The state does not announce a change of the sign-in, though allowed depends on it. Without
  // this line the dialog would keep its main button after a sign-out until something else redrew
  // it.
  useListenable(auth);
  useListenable(state);
  const { busy, step, allowed } = state;
  // If the right is lost during the confirmation, this turns false as well: the title goes back to
  // the plain one, and only the close button is left.
  const isLastWord = allowed && step === 'confirm';
  const title = isLastWord ? 'تأیید نهایی' : titleOf(value);
  return (
    <AlertDialog
      title={<span className={styles.name}>{title}</span>}
      actions={
        <>
          <Button variant="text" busy={busy} onClick={() => route.close(false)}>
            بستن
          </Button>
          {isLastWord && (
            <Button variant="text" busy={busy} onClick={() => state.revise()}>
              اصلاح
            </Button>
          )}
          {allowed && (
            <Button decisive={isLastWord} busy={busy} onClick={() => void state.proceed()}>
              {steps[step]}
            </Button>
          )}
        </>
      }
    >
      <Steps title={title}>
        {allowed ? <Content state={state} /> : <p>دسترسی این نشست تغییر کرد. پنجره را ببندید.</p>}
      </Steps>
    </AlertDialog>
  );
}

/**
 * The dialog may grow from step to step, but its buttons never come back under the finger. Whoever uses keys goes on at
 * the beginning of the next step, and reads the comparison before the button that writes.
 */
function Steps({ title, children }: { title: string; children: ReactNode }) {
  const content = useRef<HTMLDivElement>(null);
  // The title stands for the step. It differs only at the last word, so going from reading to
  // entering, or to the check, does not count as a next step.
  useNextStep(content, title, title);
  // Runs after every render, before the browser paints, and has no dependency list because any
  // redraw can change the height. The measured height includes the earlier minimum, so it can only
  // grow: after 180 pixels, content of 120 keeps 180, and content of 240 raises it to 240.
  useLayoutEffect(() => {
    const { current: box } = content;
    if (box) box.style.minBlockSize = `${box.offsetHeight}px`;
  });
  return (
    <div ref={content} className={styles.content}>
      {children}
    </div>
  );
}

/**
 * A missing code marks the value as a title; the same test tells the two kinds apart in the
 * components below.
 */
function titleOf({ code }: ManagedValue): string {
  return code === undefined ? 'ویرایش عنوان کالا' : `ویرایش نرخ ${code}`;
}

/** What the main button says. */
const steps: Readonly<Record<EditorStep, string>> = {
  read: 'دریافت دوباره',
  enter: 'بازبینی',
  confirm: 'ثبت تغییر',
  check: 'بررسی وضعیت',
};

/**
 * The message can be missing although the edit is not finished: a pending or unknown outcome has
 * none, and the text of the step itself explains the waiting.
 */
function Content({ state }: { state: StoreValueEditorState }) {
  const { message } = state;
  return (
    <>
      <div className={styles.progress}>
        {state.busy && <LinearProgress label="در حال ارتباط با فروشگاه" />}
      </div>
      <Step state={state} />
      {message !== undefined && (
        <p className={styles.message} role="alert">
          {message}
        </p>
      )}
    </>
  );
}

function Step({ state }: { state: StoreValueEditorState }): ReactNode {
  // Only rates get here, since a title never has an open edit. No field is offered, so no second
  // rate can be entered while the first is undecided.
  if (state.step === 'check') {
    return <p>تغییر نرخ هنوز تأیید نشده است. نرخ قبلی معتبر است. فقط همان درخواست بررسی می‌شود.</p>;
  }
  if (state.step === 'confirm') return <Comparison state={state} />;
  // Both 'read' and 'enter' lead here. At 'read' the fields are shown but locked, because the
  // reading may replace their text.
  return state.value.code === undefined ? <TitleEntry state={state} /> : <RateEntries state={state} />;
}

function TitleEntry({ state }: { state: StoreValueEditorState }) {
  return (
    <TextArea
      label="عنوان کالا"
      dir="rtl"
      rows={1}
      className={styles.title}
      enterKeyHint="done"
      value={state.valueField}
      disabled={state.busy || state.step === 'read'}
      onChange={(text) => {
        state.valueField = text;
      }}
      onKeyDown={(event) => {
        // A title has no second line.
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
        // Keeps the line break out of the text area. An Enter that belongs to an input method has
        // already returned above and keeps its own effect.
        event.preventDefault();
        // Checks only, and so can lead no further than the comparison; writing needs a press on
        // the main button.
        state.prepare();
      }}
    />
  );
}

/**
 * The fields share their box with a hidden copy of the comparison, filled with a long sample rate.
 * Whoever changes the layout of Comparison must change that copy too, or the reserved room no
 * longer fits.
 */
function RateEntries({ state }: { state: StoreValueEditorState }) {
  // Lets Enter in the amount move on to the date; Enter in the date then starts the check.
  const date = useRef<HTMLInputElement>(null);
  return (
    <div className={styles.steps}>
      <div className={styles.entries}>
        <TextField
          label="نرخ هر واحد به تومان"
          dir="ltr"
          inputMode="numeric"
          autoComplete="off"
          enterKeyHint="next"
          value={state.valueField}
          disabled={state.busy || state.step === 'read'}
          onChange={(text) => {
            // Kept exactly as typed, with spaces and Persian digits, so the field does not change
            // under the cursor. The conversion happens when entry is read.
            state.valueField = text;
          }}
          onSubmit={() => date.current?.focus()}
        />
        <TextField
          ref={date}
          label="تاریخ مبنا به میلادی"
          placeholder="YYYY-MM-DD"
          dir="ltr"
          autoComplete="off"
          enterKeyHint="done"
          value={state.dateField}
          disabled={state.busy || state.step === 'read'}
          onChange={(text) => {
            state.dateField = text;
          }}
          onSubmit={() => state.prepare()}
        />
      </div>
      <div aria-hidden className={`${styles.entries} ${styles.room}`}>
        <Compared label="نرخ">
          <Rate {...longRate} />
        </Compared>
        <Divider />
        <Compared label="نرخ" isNew>
          <Rate {...longRate} />
        </Compared>
      </div>
    </div>
  );
}

/** The comparison that follows has its room from the beginning: a large text would push the dialog up for it. */
const longRate = { amount: 999_999, date: '2000-00-00' };

/** The present value above the new one, for the last look before it is written. */
function Comparison({ state }: { state: StoreValueEditorState }) {
  // The same derived value that is written later, not the raw fields: ' ۱۴۰۰۰۰ ' has become
  // '140000' here, so the administrator confirms what will be sent.
  const { entry } = state;
  const { code } = state.value;
  return (
    <>
      <Present state={state} />
      <Divider />
      <Compared label={code === undefined ? 'عنوان تازه' : `نرخ تازه ${code}`} isNew>
        {code === undefined ? (
          <ZvProductName text={entry.text} />
        ) : (
          <Rate amount={Number(entry.text)} date={entry.date} />
        )}
      </Compared>
    </>
  );
}

/**
 * If the rates that were read have none for this code, loadedRate is undefined and the label
 * stands alone, without an invented amount.
 */
function Present({ state: { value, loadedTitle = '', loadedRate } }: { state: StoreValueEditorState }) {
  const { code } = value;
  return (
    <Compared label={code === undefined ? 'عنوان فعلی' : `نرخ فعلی ${code}`}>
      {code === undefined && <ZvProductName text={loadedTitle} />}
      {loadedRate && <Rate amount={loadedRate.priceToman} date={loadedRate.effectiveDate} />}
    </Compared>
  );
}

function Compared({ label, isNew, children }: { label: string; isNew?: boolean; children: ReactNode }) {
  // When isNew is left out, React omits the data-new attribute altogether, so a style can select
  // the new value by its presence.
  return (
    <div className={styles.compared} data-new={isNew}>
      <span className={styles.label}>{label}</span>
      <span>{children}</span>
    </div>
  );
}

/**
 * The date is isolated and set from left to right, because the right-to-left text around it could
 * otherwise change the order of year, month and day.
 */
function Rate({ amount, date }: { amount: number; date: string }) {
  return (
    <>
      {moneyText(amount, 'IRT')} ·{' '}
      <bdi dir="ltr" className={styles.date}>
        {date}
      </bdi>
    </>
  );
}
