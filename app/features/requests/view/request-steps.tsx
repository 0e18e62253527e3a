/*
 * Draws the three steps of the form and decides which field belongs to which. RequestSteps puts
 * the notices on top and picks the step by draft.stage; each step then hands Fields a test on the
 * key, and Fields draws the matching part of the schema in the schema's order. Values go straight
 * to the controller, whose errors come back by key. stageOf is the shared map from a key to its
 * step, used here and by the screen around it.
 */
import { useCallback, useId } from 'react';
import { zvSentence } from '../../../design/text/sentence.tsx';
import type { ViewContext } from '../../../design/view-context.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import type { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { contactKeys } from '../contact-defaults.ts';
import type { RequestController } from '../request-controller.ts';
import type { RequestDraft } from '../request-draft.ts';
import { fieldValue, type RequestFormSchema } from '../request-form-schema.ts';
import { withDrawnKeys } from './drawn-keys.ts';
import { RequestAttachmentCard } from './request-attachment-card.tsx';
import { RequestControl } from './request-control.tsx';
import { RequestItems } from './request-items.tsx';
import { RequestNotice } from './request-notice.tsx';
import { RequestReview } from './request-review.tsx';
import styles from './request-steps.module.css';

export function stepName(stage: number, formType: string): string {
  // The order is that of the stages: index 0 depends on the form's type, the other two are the
  // same for both.
  const names = [formType === 'pcb' ? 'مشخصات برد' : 'قطعات', 'فایل و توضیحات', 'بازبینی'];
  // Stages count from 0 but are shown from 1, so stage 1 reads as 2 of 3. A stage without a name
  // leaves that part empty.
  return `${stage + 1} از 3 · ${names[stage] ?? ''}`;
}

const stages = [0, 1, 2];

/** Where one is in the form. The longest name has room from the beginning, so that no step moves the form. */
export function StepHeader({ stage, formType }: { stage: number; formType: string }) {
  // All three names are drawn, and those that are not the present one are marked with data-over
  // for the style sheet. The bar counts the present step as reached: a third at stage 0, full at
  // stage 2.
  return (
    <div className={styles.header}>
      <div className={styles.names}>
        {stages.map((other) => (
          <span key={other} data-over={other !== stage || undefined}>
            {zvSentence(stepName(other, formType))}
          </span>
        ))}
      </div>
      <LinearProgress value={(stage + 1) / 3} height={3} />
    </div>
  );
}

interface StepsProps {
  readonly form: Readonly<RequestController>;
  /** Of the page, which outlasts each step. */
  readonly context: ViewContext;
  readonly draft: RequestDraft;
  readonly schema: RequestFormSchema;
  readonly checks: FormChecks;
  /** Leads to a step, and there to a field when its name is given. */
  readonly onStage: (stage: number, field?: string) => void;
}

/** What the present step asks for, below what there is to know. */
export function RequestSteps(props: StepsProps) {
  const { form, draft, checks } = props;
  // The index in this list is the stage, so its order must agree with stageOf and stepName. A
  // stage outside 0 to 2 falls back on the first step. The components are defined at module level,
  // so a redraw of the same stage keeps their state.
  const Step = [Wishes, FileAndNotes, Review][draft.stage] ?? Wishes;
  return (
    <Form checks={checks} className={styles.steps}>
      <p className={styles.line}>
        {form.offline
          ? 'پیش‌نویس آفلاین؛ پیش از ارسال فرم دوباره بررسی می‌شود.'
          : 'پیش‌نویس شما روی این دستگاه نگه داشته می‌شود.'}
      </p>
      {form.message !== undefined && <RequestNotice text={form.message} isError />}
      {draft.state === 'uncertain' && (
        <RequestNotice text="نتیجه ارسال در انتظار بررسی است. برای جلوگیری از ثبت تکراری، مشخصات این درخواست تا دریافت نتیجه محفوظ می‌ماند." />
      )}
      <Step {...props} />
    </Form>
  );
}

function Wishes({ form, context, schema, checks }: StepsProps) {
  // Changes only the words; which fields are shown depends on the schema and stageOf, not on the
  // type.
  const isBoard = form.formType === 'pcb';
  return (
    <>
      <h2 className={styles.title}>{isBoard ? 'برد بعدی‌تان را بسازید' : 'چه قطعاتی نیاز دارید؟'}</h2>
      <p className={styles.line}>
        {isBoard
          ? 'ابعاد و مشخصات را وارد کنید؛ فایل قبل از تولید بررسی می‌شود.'
          : 'پارت‌نامبر، نام یا لینک محصول را وارد کنید. برای لیست بلندتر فایل اضافه کنید.'}
      </p>
      <Fields {...{ form, context, schema, checks }} wanted={(key) => stageOf(key) === 0} />
    </>
  );
}

function FileAndNotes({ form, context, schema, checks, draft }: StepsProps) {
  // The attachment has a card of its own, and of the schema's fields only 'notes' is drawn here.
  // Another field meant for this step needs a change both here and in stageOf.
  return (
    <>
      <h2 className={styles.title}>
        {form.formType === 'pcb' ? 'فایل ساخت و توضیحات' : 'فایل لیست خرید و توضیحات'}
      </h2>
      <RequestAttachmentCard form={form} schema={schema} attachment={draft.attachment} />
      <Fields {...{ form, context, schema, checks }} wanted={(key) => key === 'notes'} />
    </>
  );
}

function Review({ form, context, schema, checks, draft, onStage }: StepsProps) {
  // Prefix for the ids that tie each button of the error list to the name of its field, since the
  // button itself says only what is wrong.
  const id = useId();
  // The list at the end names the faults of all steps. Its buttons pass both the step and the key,
  // so a fault in 'notes' leads to stage 1 and there to the field.
  return (
    <>
      <h2 className={styles.title}>راه ارتباطی و بازبینی</h2>
      <p className={styles.line}>برای اعلام قیمت و زمان انجام درخواست با شما هماهنگ می‌کنیم.</p>
      <Fields {...{ form, context, schema, checks }} wanted={(key) => contactKeys.includes(key)} />
      <RequestReview schema={schema} draft={draft} busy={form.busy} onStage={onStage} />
      <Fields {...{ form, context, schema, checks }} wanted={(key) => key === 'consent'} />
      {form.fieldErrors.size > 0 && (
        <div className={styles.errors} data-part="errors">
          <RequestNotice text="بخش‌های مشخص‌شده را تکمیل کنید." isError />
          {[...form.fieldErrors].map(([key, message], index) => (
            <div key={key} className={styles.fault}>
              <span id={`${id}-${index}`}>{schema.placeOf(key)}</span>
              <Button
                variant="text"
                aria-describedby={`${id}-${index}`}
                busy={form.busy}
                onClick={() => onStage(stageOf(key), key)}
              >
                {message}
              </Button>
            </div>
          ))}
        </div>
      )}
    </>
  );
}

/** The step on which a field, or what is wrong with it, is found. */
export function stageOf(key: string): number {
  // Contact fields and consent are asked for on the last step, around the summary.
  if (contactKeys.includes(key) || key === 'consent') return 2;
  // All other keys fall to step 0, including those of single parts such as `items.0.quantity`. A
  // field that the schema adds under a new key is therefore shown on the first step and not lost.
  return key === 'attachment' || key === 'notes' ? 1 : 0;
}

function Fields({
  form,
  context,
  schema,
  checks,
  wanted,
}: Pick<StepsProps, 'form' | 'context' | 'schema' | 'checks'> & { wanted: (key: string) => boolean }) {
  // Stays the same function while the form does, so that redrawing doesn't hand each control a new
  // callback.
  const change = useCallback((key: string, value: string) => form.change(key, value), [form]);
  const fields = schema.fields.filter(({ key }) => wanted(key));
  // A list of parts gets the form itself, as it reads and writes whole rows; any other field gets
  // just its value, its error and a way to change it. Here the name is the plain key, the same
  // under which fieldErrors holds the fault.
  return withDrawnKeys(fields, ({ key }) => key).map(({ drawnKey, item: field }) =>
    field.type === 'items' ? (
      <RequestItems key={drawnKey} {...{ form, context, checks, field }} />
    ) : (
      <RequestControl
        key={drawnKey}
        field={field}
        name={field.key}
        value={form.draft && fieldValue(form.draft.values, field.key)}
        error={form.fieldErrors.get(field.key)}
        enabled={form.editable}
        onChange={change}
      />
    ),
  );
}
