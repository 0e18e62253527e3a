import type { ReactNode } from 'react';
import { BackgroundUpdateScope } from '../../features/updates/view/background-update-scope.tsx';
import { UpdateEventScope } from '../../features/updates/view/update-event-scope.tsx';
import { UpdateVisitCheckScreen } from '../../features/updates/view/update-visit-check-screen.tsx';
import { Button } from '../../toolkit/controls/button.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { UpdateScreen } from '../pages.tsx';
import { CoveredLayer } from './covered-layer.tsx';
import { type DirectUpdates, updateBanner } from './direct-updates.ts';
import type { VisitGate } from './gates.ts';
import type { UpdateEvents } from './update-events.ts';
import styles from './update-layer.module.css';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Where the application updates itself: tells of a new version, and covers everything while one must come first. */
export function UpdateLayer({ root, children }: { root: ZelvoraAppState; children: ReactNode }) {
  const { updates, updateEvents } = root;
  if (!updates || !updateEvents) return children;
  return (
    <EventScope events={updateEvents}>
      <BackgroundUpdateScope notifier={updates.service}>
        <Visit root={root} updates={updates}>
          {children}
        </Visit>
      </BackgroundUpdateScope>
    </EventScope>
  );
}

function EventScope({ events, children }: { events: UpdateEvents; children: ReactNode }) {
  const { isActive, consent } = useListenable(events, (state) => ({
    isActive: state.isActive,
    consent: state.consent,
  }));
  return (
    <UpdateEventScope
      sync={events.sync}
      available={events.isAvailable}
      active={isActive}
      preference={consent}
      setPreference={events.setConsent}
    >
      {children}
    </UpdateEventScope>
  );
}

function Visit({
  root,
  updates,
  children,
}: {
  root: ZelvoraAppState;
  updates: DirectUpdates;
  children: ReactNode;
}) {
  const gate = useListenable(root.gates, ({ visit }) => visit);
  const covers: Readonly<Record<VisitGate, () => ReactNode>> = {
    checking: () => <UpdateVisitCheckScreen checkingVersion={false} />,
    install: () => <UpdateScreen controller={updates.service} mandatory />,
  };
  return (
    <CoveredLayer cover={gate && { key: gate, view: covers[gate] }} isBrief={gate === 'checking'}>
      <div className={styles.column}>
        <Banner root={root} updates={updates} />
        <div className={styles.rest}>{children}</div>
      </div>
    </CoveredLayer>
  );
}

function Banner({ root, updates }: { root: ZelvoraAppState; updates: DirectUpdates }) {
  const mayShow = useListenable(
    root.gates,
    (gates) => gates.showsStore && gates.isClear && gates.support === undefined,
  );
  const banner = useListenable(updates.service, ({ status }) => updateBanner(status, root.clock.now()));
  if (!mayShow || !banner) return null;
  return (
    <div className={styles.banner} data-urgent={banner.isUrgent || undefined}>
      <span className={styles.text}>{banner.text}</span>
      <Button
        variant="text"
        className={styles.action}
        onClick={() => void (banner.isReady ? updates.service.install() : updates.open())}
      >
        {banner.isReady ? 'نصب' : 'به‌روزرسانی'}
      </Button>
    </div>
  );
}
