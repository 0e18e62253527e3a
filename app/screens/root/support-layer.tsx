/*
 * Puts one of three screens over its children according to the support gate, and none when that
 * gate is undefined. The gate is read from the root's gates through a listener, so a change there
 * swaps the cover. Each screen is a lazy one, and the gate's name serves as the cover's key.
 */
import type { ReactNode } from 'react';
import { useAppState } from '../../app-state/hub-scope.tsx';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { type Cover, CoveredLayer } from './covered-layer.tsx';
import type { SupportGate } from './gates.ts';
import { UpdateVisitCheckScreen } from './update-layer.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

const AccountSuspensionScreen = lazyScreen(
  async () =>
    (await import('../../features/account/view/account-suspension-screen.tsx')).AccountSuspensionScreen,
);
const UnsupportedVersion = lazyScreen(
  async () => (await import('./unsupported-version.tsx')).UnsupportedVersion,
);

/** Covers the application while the shop keeps the store closed for this version or this account. */
export function SupportLayer({ root, children }: { root: ZelvoraAppState; children: ReactNode }) {
  const hub = useAppState();
  const gate = useListenable(root.gates, ({ support }) => support);
  // Typed by every value of SupportGate, so a new gate fails to compile until it has a cover. The
  // spread takes over the lazy screen's own properties, and view then draws it with its props.
  const covers: Readonly<Record<SupportGate, Omit<Cover, 'key'>>> = {
    checking: { ...UpdateVisitCheckScreen, view: () => <UpdateVisitCheckScreen checkingVersion /> },
    suspended: { ...AccountSuspensionScreen, view: () => <AccountSuspensionScreen auth={hub.auth} /> },
    update: { ...UnsupportedVersion, view: () => <UnsupportedVersion root={root} /> },
  };
  return (
    <CoveredLayer cover={gate && { key: gate, ...covers[gate] }} isBrief={gate === 'checking'}>
      {children}
    </CoveredLayer>
  );
}
