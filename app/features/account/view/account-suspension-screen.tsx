/*
 * Tells a suspended shopper the reason and the end of the suspension, and offers to check again or
 * to sign out. The suspension is read from the auth controller through useListenable, so the texts
 * follow its changes. Both buttons run through the one task act, which remembers the action for
 * the labels and turns a failure into a message. Success sets no message, as the controller's own
 * state tells the rest.
 */
import { useState } from 'react';
import { persianDateTime } from '../../../base/persian-dates.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { usePageName } from '../../../toolkit/pages/use-page-name.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useTask } from '../../../toolkit/use-task.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import styles from './account-suspension-screen.module.css';

type Action = 'check' | 'sign-out';

/** Lies over the application while the shop has suspended the account: until when, why, and the two ways on. */
export function AccountSuspensionScreen({ auth }: { auth: AuthController }) {
  const suspension = useListenable(auth, ({ accountSuspension }) => accountSuspension);
  const title = usePageName();
  // Keeps its value after the task has ended, so on its own it does not mean that something is
  // running.
  const [action, setAction] = useState<Action>();
  const [message, setMessage] = useState<string>();

  const [isRunning, act] = useTask(async (action: Action) => {
    // The suspension may have been lifted since the last render; then there is nothing left to do.
    if (!auth.accountSuspension) return;
    setAction(action);
    // Clears the old message first, so that the same failure a second time is a change again and
    // the live region can announce it.
    setMessage(undefined);
    try {
      await (action === 'check' ? auth.refreshProfile() : auth.logout());
    } catch (error) {
      setMessage(
        isStillSuspended(error)
          ? 'محدودیت حساب هنوز برقرار است.'
          : 'ارتباط با فروشگاه برقرار نشد. دوباره تلاش کنید.',
      );
    }
  });
  // Joins the two: undefined at rest, otherwise the action under way. Both buttons are busy while
  // either runs, but only the pressed one changes its label.
  const running = isRunning ? action : undefined;

  return (
    <div className={styles.page}>
      <Card className={styles.card}>
        <Icon name="person_off" size={48} className={styles.icon} />
        <h1 ref={title} className={styles.title}>
          دسترسی این حساب محدود شده است
        </h1>
        <p className={styles.text}>
          {suspension?.reason ?? 'برای پیگیری محدودیت حساب، با پشتیبانی فروشگاه تماس بگیرید.'}
        </p>
        {suspension?.until !== undefined && (
          <p className={styles.text}>
            زمان اعلام‌شده برای پایان محدودیت
            <br />
            {persianDateTime(suspension.until)}
          </p>
        )}
        <p className={styles.message} aria-live="polite">
          {message}
        </p>
        <Button
          wide
          icon={running === 'check' ? <ZvSpinner size={20} /> : 'refresh'}
          busy={running !== undefined}
          onClick={() => act('check')}
        >
          {running === 'check' ? 'در حال بررسی…' : 'بررسی دوباره'}
        </Button>
        <Button variant="text" icon="logout" busy={running !== undefined} onClick={() => act('sign-out')}>
          {running === 'sign-out' ? 'در حال خروج…' : 'خروج از حساب'}
        </Button>
      </Card>
    </div>
  );
}

/**
 * Status 403 alone is not enough, as a refusal may have other reasons; the code in the body must
 * name the suspension. Every other error, including one that is no AuthFailure, gets the message
 * about the connection.
 */
function isStillSuspended(error: unknown): boolean {
  return error instanceof AuthFailure && error.status === 403 && error.body.code === 'account_suspended';
}
