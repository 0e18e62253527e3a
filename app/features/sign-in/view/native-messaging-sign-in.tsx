/*
 * Shows a sign-in through a messenger's bot, from preparing it to its outcome. A
 * NativeMessagingSignInState polls and opens the bot, while the login holds the phase and the
 * codes that decide what is drawn. In the 'waiting' phase the page offers either the button to the
 * bot or, once a botCode login has had its bot opened, a field for the code. That field has a
 * state of its own and shares the page's visibility check. Every way out calls onClose.
 */
import { useEffect, useMemo } from 'react';
import { SecureProductPhoto } from '../../../design/photos/protection/secure-product-photo.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { useDevice } from '../../../toolkit/device.tsx';
import { useBackGuard } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { NativeMessagingLogin } from '../native-messaging-login.ts';
import { ZvLoginAction } from './login-action.tsx';
import palette from './login-palette.module.css';
import { MessengerIcon } from './messenger-icon.tsx';
import styles from './native-messaging-sign-in.module.css';
import { NativeMessagingSignInState } from './native-messaging-sign-in-state.ts';
import { PrivateBotCodeState } from './private-bot-code-state.ts';

/** Leads through a sign-in with the shop's bot on a messenger. */
export function NativeMessagingSignIn({
  login,
  onClose,
}: {
  login: NativeMessagingLogin;
  onClose: () => void;
}) {
  const context = useViewContext();
  const device = useDevice();
  // A new login, context or device makes a new state. The effect below then disposes the old one,
  // with its timer and listeners, before it starts the next.
  const state = useMemo(
    () => new NativeMessagingSignInState(login, context, device),
    [login, context, device],
  );
  useListenable(state);
  useEffect(() => {
    state.start();
    return () => state.dispose();
  }, [state]);
  useBackGuard(() => {
    onClose();
    return true;
  });

  // These are read from the login, not from the state. They stay fresh because the state notifies
  // its listeners whenever the login changes, and useListenable draws the page again.
  const { messenger, phase, comparisonCode, botCode, botOpened, finished } = login;
  const isWaiting = phase === 'waiting';
  return (
    <div className={classNames(styles.page, palette.palette)}>
      <AppBar
        title={`ورود با ${messenger.label}`}
        leading={<IconButton icon="arrow_back" label="بازگشت" onClick={onClose} />}
      />
      <div className={styles.card}>
        <span className={styles.sign}>
          <MessengerIcon messenger={messenger} size={40} />
        </span>
        {isWaiting && comparisonCode !== undefined && (
          <ComparisonCode code={comparisonCode} label={messenger.label} />
        )}
        <p className={styles.status} aria-live="polite">
          {state.status}
        </p>
        {(phase === 'starting' || phase === 'exchanging') && <LinearProgress />}
        {isWaiting &&
          (botCode && botOpened ? (
            <SecureProductPhoto
              enabled
              placeholder={<p className={styles.status}>برای وارد کردن کد، محافظت از صفحه باید فعال باشد.</p>}
              className={styles.entry}
            >
              <PrivateBotCode login={login} isVisible={state.isVisible} />
            </SecureProductPhoto>
          ) : (
            <ZvLoginAction
              icon="open_in_new"
              label={`باز کردن ربات ${messenger.label}`}
              busy={state.opening}
              onPressed={() => void state.open()}
            />
          ))}
        <Button variant="text" onClick={onClose}>
          {finished ? 'بازگشت به ورود' : 'انصراف'}
        </Button>
      </div>
    </div>
  );
}

/**
 * The spoken label sets the characters apart, so '482' is read as '4 8 2' and not as one number.
 * The role of an image makes that label stand for the text inside, and the fixed direction keeps
 * the order of the characters on a page that runs from right to left.
 */
function ComparisonCode({ code, label }: { code: string; label: string }) {
  return (
    <>
      <h2 className={styles.heading}>کد تطبیق</h2>
      <div
        role="img"
        dir="ltr"
        className={styles.comparison}
        data-key="native-messaging-comparison"
        aria-label={[...code].join(' ')}
      >
        {code}
      </div>
      <p className={styles.warning}>
        فقط اگر ربات زلورا در {label} همین کد را نشان داد، ورود را تأیید کنید. این کد را برای کسی نفرستید.
      </p>
    </>
  );
}

/**
 * The useMemo relies on isVisible staying the same function between renders. It does, being a
 * field of the page's state. A function written inline by the parent would make a new
 * PrivateBotCodeState at each render of the page, and what had been typed into the old one would
 * be lost.
 */
function PrivateBotCode({ login, isVisible }: { login: NativeMessagingLogin; isVisible: () => boolean }) {
  const device = useDevice();
  const state = useMemo(() => new PrivateBotCodeState(login, isVisible, device), [login, isVisible, device]);
  const { code, valid, error } = useListenable(state);
  // Shared by the keyboard's own button and the action below. The action gets it only while valid
  // holds, and undefined otherwise.
  const submit = () => void state.submit();
  return (
    <div className={styles.entry}>
      <TextField
        data-key="linked-bot-code"
        label="کد ورود ربات"
        type="password"
        dir="ltr"
        enterKeyHint="done"
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        value={code}
        onChange={(text) => state.edit(text)}
        onSubmit={submit}
        error={error}
        suffix={<IconButton icon="content_paste" label="چسباندن کد" onClick={() => void state.paste()} />}
      />
      <ZvLoginAction
        icon="login"
        label="تأیید کد و ورود"
        busy={false}
        onPressed={valid ? submit : undefined}
      />
    </div>
  );
}
