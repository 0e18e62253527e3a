/*
 * Wraps the pages in the scopes for update events and background updates, adds the update bar
 * above them, and covers them while the visit gate asks for it. The services start out undefined
 * and arrive through a listener, after which the scopes and the bar receive their real objects.
 * The gate is listened to separately and picks between a brief check and a mandatory installation.
 */
import type { ReactNode } from 'react';
import { silence } from '../../base/change-notifier.ts';
import { BackgroundUpdateScope } from '../../features/updates/view/background-update-scope.tsx';
import { UpdateEventScope } from '../../features/updates/view/update-event-scope.tsx';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { type Cover, CoveredLayer } from './covered-layer.tsx';
import type { VisitGate } from './gates.ts';
import type { UpdateEvents } from './update-events.ts';
import styles from './update-layer.module.css';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/**
 * Exported because the support layer shows the same screen for its own check, with checkingVersion
 * set.
 */
export const UpdateVisitCheckScreen = lazyScreen(
  async () =>
    (await import('../../features/updates/view/update-visit-check-screen.tsx')).UpdateVisitCheckScreen,
);
const UpdateScreen = lazyScreen(
  async () => (await import('../../features/updates/view/update-screen.tsx')).UpdateScreen,
);
const UpdateBanner = lazyScreen(async () => (await import('./update-banner.tsx')).UpdateBanner);

/**
 * Where the application updates itself: tells of a new version, and covers everything while one must come first.
 * It stands around the pages from the start, though the update service comes later.
 */
export function UpdateLayer({ root, children }: { root: ZelvoraAppState; children: ReactNode }) {
  const services = useListenable(root.services, ({ value }) => value);
  const gate = useListenable(root.gates, ({ visit }) => visit);
  const updates = services?.updates;
  // Each value of VisitGate needs an entry here, or the record doesn't compile.
  const covers: Readonly<Record<VisitGate, Omit<Cover, 'key'>>> = {
    checking: { ...UpdateVisitCheckScreen, view: () => <UpdateVisitCheckScreen checkingVersion={false} /> },
    install: {
      ...UpdateScreen,
      // Draws nothing while the update service is absent, since the screen needs it as its
      // controller.
      view: () => updates && <UpdateScreen controller={updates.service} mandatory />,
    },
  };
  // The nesting is the same before and after the services arrive; only props and the slot of the
  // bar change, so nothing here makes React mount the pages anew.
  return (
    <EventScope events={services?.updateEvents}>
      <BackgroundUpdateScope notifier={updates?.service}>
        <CoveredLayer cover={gate && { key: gate, ...covers[gate] }} isBrief={gate === 'checking'}>
          <div className={styles.column}>
            {updates && <UpdateBanner root={root} updates={updates} />}
            <div className={styles.rest}>{children}</div>
          </div>
        </CoveredLayer>
      </BackgroundUpdateScope>
    </EventScope>
  );
}

/**
 * Without events everything reads as false and setting the preference does nothing. With them, the
 * promise of setConsent is passed on, so a failure to store the choice reaches the caller.
 */
function EventScope({ events, children }: { events: UpdateEvents | undefined; children: ReactNode }) {
  // A hook can't be skipped, so silence is listened to until the events exist. The values below
  // are read afresh on each render.
  useListenable(events ?? silence);
  return (
    <UpdateEventScope
      sync={events?.sync}
      available={events?.isAvailable ?? false}
      active={events?.isActive ?? false}
      preference={events?.consent ?? false}
      setPreference={async (allowed) => events?.setConsent(allowed)}
    >
      {children}
    </UpdateEventScope>
  );
}
