/*
 * Draws the page on which the application is updated and carries touches back to its state. One
 * `UpdateScreenState` is built from the properties and the surroundings; the parts of the page
 * read it and call its methods, and a change announced by it or by its controller draws the page
 * again. Words and the effect of the main button come from the text functions, so the parts here
 * decide mainly what is shown at all. While the update is required, the page hides its way back
 * and holds the back gesture as long as another page lies below.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { systemClock } from '../../../base/clock.ts';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { useNativeFeedback, useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { useDevice } from '../../../toolkit/device.tsx';
import { showMenu } from '../../../toolkit/overlays/show.tsx';
import { useBackGuard, usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { BackgroundUpdateController } from '../background-update-controller.ts';
import { UpdateService } from '../update-service.ts';
import { useBackgroundUpdates } from './background-update-scope.tsx';
import { useUpdateEvents } from './update-event-scope.tsx';
import { updateSizeText } from './update-figures.ts';
import { UpdateHero } from './update-hero.tsx';
import { askConnection, askDiscard } from './update-questions.tsx';
import { ZvUpdateReleaseNotes } from './update-release-notes.tsx';
import styles from './update-screen.module.css';
import { UpdateScreenState } from './update-screen-state.ts';
import {
  automaticDownloadText,
  connectionText,
  primaryAction,
  transferNotice,
} from './update-screen-texts.ts';

export interface UpdateScreenProps {
  /** Where releases are announced. */
  readonly manifestUri?: string | undefined;
  /** The one of the scope when not given; without any, the screen makes its own. */
  readonly controller?: Readonly<BackgroundUpdateController> | undefined;
  /** It can't be left without the update. */
  readonly mandatory?: boolean;
  /** The package whose download begins at once. */
  readonly selectedSha?: string | undefined;
}

/** The page on which the application is updated. */
export function UpdateScreen(props: UpdateScreenProps) {
  const state = useUpdateScreenState(props);
  // The lock follows `required` of the state, not the `mandatory` property itself, so all parts of
  // the page agree on it.
  const { required, candidate, errorText, info } = state;
  const { canPop } = useRoute();
  // With nothing below, back leaves the application.
  useBackGuard(() => state.required && canPop);
  return (
    <div className={styles.page}>
      <AppBar
        title={required ? <ZvLogo width={142} /> : 'به‌روزرسانی برنامه'}
        {...(required && { leading: false })}
        actions={<Actions state={state} />}
      />
      <div className={styles.body}>
        <ZvReadableColumn>
          <div className={styles.column}>
            <UpdateHero state={state} />
            {candidate?.releaseNotes && <ZvUpdateReleaseNotes notes={candidate.releaseNotes} />}
            {errorText !== undefined && <Notice isError text={errorText} />}
            {info !== undefined && <Notice text={info} />}
            <Details state={state} />
            <Notifications state={state} />
            {required && (
              <p className={styles.mandatory}>
                برای ادامهٔ استفاده، نسخهٔ دریافت‌شده را نصب کنید. اطلاعات حساب و سفارش‌ها حفظ می‌شود.
              </p>
            )}
          </div>
        </ZvReadableColumn>
      </div>
      <BottomBar state={state} />
    </div>
  );
}

/** What has come of a touch on the button at the foot: it is seen also where the page is longer than the screen. */
function Notice({ text, isError = false }: { text: string; isError?: boolean }) {
  const notice = useRef<HTMLParagraphElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is news
  useEffect(() => {
    // With `nearest` a notice that is already in full view does not move the page, and another
    // moves it as little as possible. The effect runs when the notice appears and when its text
    // changes, not on other drawings.
    notice.current?.scrollIntoView({ block: 'nearest' });
  }, [text]);
  // Screen readers announce an `alert` at once and a `status` when they are idle. `data-error`
  // becomes undefined rather than false, so the attribute is absent on ordinary notices and a
  // style that asks for its presence matches errors alone.
  return (
    <p
      ref={notice}
      className={styles.notice}
      role={isError ? 'alert' : 'status'}
      data-error={isError || undefined}
    >
      <Icon name={isError ? 'error' : 'touch_app'} />
      {text}
    </p>
  );
}

/**
 * Gathers what the state needs, creates it, starts it, and keeps the calling component drawn from
 * it.
 */
function useUpdateScreenState({
  manifestUri,
  controller: given,
  mandatory = false,
  selectedSha,
}: UpdateScreenProps): Readonly<UpdateScreenState> {
  const { platform } = useAppState();
  const scoped = useBackgroundUpdates();
  const stack = usePageStack();
  const context = useViewContext();
  const feedback = useNativeFeedback();
  const place = usePlace();
  const events = useUpdateEvents();
  // The state gets a function that reads this ref instead of the events themselves, so it reaches
  // those of the latest drawing and not those of the drawing in which it was created.
  const latestEvents = useRef(events);
  // Has no dependency list, so it runs after each drawing. Layout effects come before ordinary
  // ones, which means the ref is up to date when `drawn` is called below.
  useLayoutEffect(() => {
    latestEvents.current = events;
  });
  const create = () => {
    const { channels, device } = platform;
    // A controller from the properties wins over the one of the scope; a new one is made only when
    // both are missing. `ownsController` is true in exactly that last case, which tells the state
    // whether the controller is its own or shared with others.
    const controller = given ?? scoped ?? new BackgroundUpdateController({ channels, device });
    return new UpdateScreenState(
      { manifestUri, controller, ownsController: !given && !scoped, mandatory, selectedSha },
      {
        context,
        place,
        feedback,
        clock: systemClock,
        // Passed as a function, so no service is built until the state asks for one.
        createService: () => new UpdateService(platform),
        events: () => latestEvents.current,
        askConnection: (question) => askConnection(stack, question),
        askDiscard: (fileName) => askDiscard(stack, fileName),
      },
    );
  };
  const state = usePageData(create, (state) => void state.start(), []);
  // Both are listened to because the page reads from both: `busy` and `errorCode`, for instance,
  // are taken from the controller directly.
  useListenable(state);
  useListenable(state.controller);
  // Runs after every drawing, so `drawn` must not announce a change each time, or the page would
  // draw without end. What it returns is handed to React as the clean-up, so that may only be
  // nothing or a function.
  useEffect(() => state.drawn());
  return state;
}

/**
 * Offers up to two buttons. The arrow leaves the page while a background download goes on; it is
 * missing for a manual download, which needs the page, and where no page lies below. The other
 * opens the menu.
 */
function Actions({ state }: { state: Readonly<UpdateScreenState> }) {
  const stack = usePageStack();
  const { canPop, route } = useRoute();
  const button = useRef<HTMLButtonElement>(null);
  const { required, manualActive, transferring, ready, candidate, offersDelta } = state;
  // The values of the menu are functions: the menu only tells which one was chosen, and it is
  // called after the menu has answered.
  const openMenu = async () => {
    const anchor = button.current;
    if (!anchor) return;
    // The two optional entries exclude each other and mirror the main button. Where a small
    // package is offered, that button prepares it and the menu holds the full download; otherwise
    // the menu holds the manual way.
    const run = await showMenu<() => unknown>(stack, {
      anchor,
      label: 'گزینه‌های به‌روزرسانی',
      items: [
        { value: () => state.check(), label: 'بررسی دوباره' },
        { value: () => state.controller.openNotificationSettings(), label: 'تنظیمات اعلان‌ها' },
        ...(offersDelta && !ready && !transferring
          ? [{ value: () => state.download(), label: 'دریافت فایل کامل' }]
          : []),
        ...(!offersDelta && candidate && !ready && !manualActive
          ? [{ value: () => state.prepareManually(), label: 'دریافت جایگزین' }]
          : []),
      ],
    });
    // Undefined when the menu was left without a choice. The entries were fixed when it opened, so
    // the method called meets the state as it is now.
    run?.();
  };
  return (
    <>
      {!required && !manualActive && transferring && !ready && canPop && (
        <IconButton
          icon="keyboard_arrow_down"
          label="ادامهٔ دریافت در پس‌زمینه"
          data-key="update-minimize"
          busy={state.discarding}
          onClick={() => {
            // Asked again at the moment of the touch, from the state and not from the values of
            // the last drawing, since either may have changed. `isCurrent` keeps a late touch from
            // closing this page while another lies over it.
            if (!state.required && !state.manualActive && route?.isCurrent) route.close();
          }}
        />
      )}
      {state.isDirect && (
        <IconButton
          ref={button}
          icon="more_vert"
          label="گزینه‌های به‌روزرسانی"
          aria-haspopup="menu"
          onClick={() => void openMenu()}
        />
      )}
    </>
  );
}

/**
 * The free space is compared with undefined further down, not tested for truth, so a full device
 * with 0 bytes still gets its row.
 */
function Details({ state }: { state: Readonly<UpdateScreenState> }) {
  const { freeBytes } = state.status;
  // An unknown lack counts as none, so the warning icon needs a known one of at least a byte. A
  // ready package has already been fetched and needs no warning.
  const isShort = !state.ready && (state.spaceShortfall ?? 0) >= 1;
  return (
    <Card>
      <dl className={styles.details}>
        <Detail icon="wifi" label="اتصال">
          {connectionText(state)}
        </Detail>
        {freeBytes !== undefined && (
          <Detail icon="save" label="فضای آزاد">
            {updateSizeText(freeBytes)}
          </Detail>
        )}
        <Detail icon={isShort ? 'sd_card_alert' : 'verified_user'} label="دریافت خودکار">
          {automaticDownloadText(state)}
        </Detail>
      </dl>
    </Card>
  );
}

function Detail({ icon, label, children }: { icon: IconName; label: string; children: ReactNode }) {
  // HTML allows a `div` directly inside a `dl` when it groups a term with its description, so the
  // icon and both texts can be laid out as one row.
  return (
    <div className={styles.detail}>
      <Icon name={icon} size={22} />
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

function Notifications({ state }: { state: Readonly<UpdateScreenState> }) {
  const { controller, status, candidate, ready } = state;
  // The request appears only where it is of use: notifications are off, there is a package to
  // fetch, and it is not ready yet.
  if (status.notificationsAllowed || !candidate || ready) return null;
  return (
    <Card className={styles.notifications}>
      <h2>دریافت را از نوار اعلان دنبال کنید</h2>
      <p>با فعال بودن اعلان‌ها، پیشرفت دریافت و آماده‌شدن فایل را خواهید دید.</p>
      <Button
        variant="tonal"
        icon="notifications"
        busy={controller.busy}
        onClick={() => void controller.requestNotificationPermission()}
      >
        فعال‌کردن اعلان‌ها
      </Button>
    </Card>
  );
}

/**
 * Shows the main button, or during a transfer the notice with a button to pause. A ready package
 * brings the main button back even if `transferring` is still set. Discarding is offered for a
 * candidate that is neither ready nor cancelled, and closing the application only when the update
 * is required.
 */
function BottomBar({ state }: { state: Readonly<UpdateScreenState> }) {
  const device = useDevice();
  const { transferring, ready, candidate, isBusy, status } = state;
  // Worked out during a transfer too, where it is not used; that is harmless, as `run` is merely a
  // function until it is called. Without one the button is disabled.
  const { label, icon, run } = primaryAction(state);
  return (
    <div className={styles.foot}>
      {!transferring || ready ? (
        <Button
          variant="primary"
          wide
          icon={icon}
          data-key="update-primary-action"
          busy={isBusy}
          disabled={!run}
          onClick={() => void run?.()}
        >
          <span className={styles.oneLine}>{label}</span>
        </Button>
      ) : (
        <>
          <p className={styles.transfer}>{transferNotice(state)}</p>
          <Button wide variant="tonal" icon="pause" busy={isBusy} onClick={() => state.pause()}>
            توقف دریافت
          </Button>
        </>
      )}
      {candidate && !ready && status.phase !== 'cancelled' && (
        <Button
          wide
          variant="text"
          danger
          data-key="update-cancel-download"
          busy={isBusy}
          onClick={() => void state.discard()}
        >
          لغو دریافت
        </Button>
      )}
      {state.required && (
        <Button wide variant="text" onClick={() => void device.close()}>
          بستن برنامه
        </Button>
      )}
    </div>
  );
}
