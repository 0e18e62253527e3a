/*
 * Draws the form that begins a conversation, in one scrolling column with its notices and any
 * pending message. The thread controller is handed to each field and supplies the state that
 * locks, disables or hides parts of the form. Sending goes through the shared actions; when it
 * fails, the form leads the shopper to a faulty field or back to the top, where the reason stands.
 */
import { useRef, useState } from 'react';
import { ZvRaisedSurface, ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import { RequestField } from '../../requests/request-field.ts';
import type { MessageThreadController } from '../message-thread-controller.ts';
import { MessageNotice } from './message-notice.tsx';
import type { ThreadActions } from './message-thread-screen.tsx';
import styles from './new-ticket.module.css';
import { PendingMessage } from './pending-message.tsx';
import { readOutcome } from './read-outcome.ts';
import { TicketField } from './ticket-field.tsx';

/** Form of a new conversation, built from the shop's schema. */
export function NewTicket({
  thread,
  actions,
}: {
  thread: Readonly<MessageThreadController>;
  actions: ThreadActions;
}) {
  // A locked thread keeps the form in view even when the schema allows no new conversation, so the
  // text of the pending message can still be seen. The retry of the notice is withheld meanwhile,
  // as the pending message has its own way to recover.
  const { refreshing, busy, error, offline, schema, locked, editable } = useListenable(thread);
  const isPending = useUnhurried(locked, busy);
  const scroller = useRef<HTMLDivElement>(null);
  const pending = useRef<HTMLElement>(null);
  // Made once and kept through all renders, because the form and send must work with the same
  // checks.
  const [checks] = useState(() => new FormChecks());
  const send = async () => {
    // Nothing is left to do after a success: the thread then has its number, and the screen shows
    // the conversation in place of this form.
    if (await actions.send()) return;
    // The button stands below everything that there is to mend or to read.
    afterFrame(() => {
      // Runs a frame later, when the failed sending has been drawn. A faulty field comes first and
      // ends the matter; otherwise the cause lies in a notice or the pending message, so the view
      // goes to the top and the outcome is read out.
      if (checks.showFault()) return;
      scroller.current?.scrollTo({ top: 0 });
      readOutcome(pending);
    });
  };
  return (
    <div ref={scroller} className={styles.scroller}>
      <ZvReadableColumn>
        <div className={styles.content}>
          <ZvRaisedSurface className={styles.head}>
            <Icon name="support_agent" size={34} />
            <div>
              <h2 className={styles.title}>چطور می‌توانیم کمک کنیم؟</h2>
              <p className={styles.line}>
                موضوع و جزئیات را بنویسید. پاسخ‌ها و پیگیری‌ها در همین گفت‌وگو می‌مانند.
              </p>
            </div>
          </ZvRaisedSurface>
          {refreshing && <LinearProgress height={2} label="در حال دریافت فرم" />}
          {error !== undefined && (
            <MessageNotice
              text={error}
              offline={offline}
              onRetry={locked || refreshing ? undefined : () => void thread.refresh()}
            />
          )}
          {schema.blocker !== undefined && !schema.canCreate && <MessageNotice text={schema.blocker} />}
          {isPending && <PendingMessage place={pending} thread={thread} onRecover={actions.recover} />}
          {(schema.canCreate || locked) && (
            <Form checks={checks} className={styles.fields}>
              {creationFields(schema.fields).map((field) => (
                <TicketField key={field.key} field={field} thread={thread} />
              ))}
              <p className={styles.line}>پیش‌نویس این پیام روی این دستگاه نگه داشته می‌شود.</p>
              <Button
                wide
                icon={busy ? <ZvSpinner size={20} /> : 'send'}
                busy={busy}
                disabled={!editable || refreshing}
                onClick={() => void send()}
              >
                {busy ? 'در حال ارسال…' : 'ارسال پیام'}
              </Button>
            </Form>
          )}
        </div>
      </ZvReadableColumn>
    </div>
  );
}

/**
 * This field and the next serve only when the schema brings none with the same key; otherwise the
 * schema's own label and rules hold.
 */
const subject = new RequestField({ key: 'subject', label: 'موضوع', required: true });
const body = new RequestField({ key: 'body', label: 'متن پیام', type: 'textarea', required: true });

/** Subject and text are always asked for. */
function creationFields(fields: readonly RequestField[]): readonly RequestField[] {
  // A schema with order, attachments and body gives subject, order, body: a missing subject goes
  // to the front, a missing body to the end, attachments drop out and the rest keep their order.
  // An empty schema still gives subject and body.
  const has = (key: string) => fields.some((field) => field.key === key);
  return [
    ...(has('subject') ? [] : [subject]),
    ...fields.filter(({ key }) => key !== 'attachments'),
    ...(has('body') ? [] : [body]),
  ];
}
