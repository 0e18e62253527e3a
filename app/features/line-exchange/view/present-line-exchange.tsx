/*
 * Runs one exchange from the first check to the closed page. A fresh LineExchange goes to the
 * screen together with its source, its owner and a shared way to close it; a receiver passes the
 * camera preparation first. The flag is held until the exchange has closed, and a second call in
 * between returns without doing anything.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { preparePeerCamera, type ScanContext } from '../../qr-codes/view/product-qr-scanner.tsx';
import { mayExchange } from '../exchange-permission.ts';
import type { ExchangeSource } from '../exchange-source.ts';
import { LineExchange } from '../line-exchange.ts';
import type { ExchangeView } from './exchange-view-state.ts';

const LineExchangeScreen = lazyScreen(
  async () => (await import('./line-exchange-screen.tsx')).LineExchangeScreen,
);

/** There is one exchange at a time. */
let isPresenting = false;

/** Opens the page of an exchange and ends when it has closed. Without a source this phone receives. */
export async function presentLineExchange(
  context: ScanContext,
  hub: AppState,
  { source, fromCart = false }: { source?: ExchangeSource; fromCart?: boolean } = {},
): Promise<void> {
  const { auth, platform } = hub;
  const { signedIn, sessionIdentity: owner, expiresAt } = auth;
  if (isPresenting || !context.mounted || !mayExchange(auth) || (signedIn && owner === undefined)) return;
  const exchange = new LineExchange(platform.channels);
  let closing: Promise<void> | undefined;
  const close = () => {
    // Both the page and the finally block can call this: the first call closes, later ones get the
    // same promise.
    closing ??= exchange.close().catch(() => undefined); // a phone that can't answer keeps nothing either
    return closing;
  };
  const ownerExpiresAt = owner === undefined ? undefined : expiresAt;
  const view: ExchangeView = { hub, source, fromCart, owner, ownerExpiresAt, exchange, close };
  isPresenting = true;
  try {
    const isReady = source !== undefined || (await preparePeerCamera(context, platform.channels));
    // Preparing the camera takes time in which the page may go or the session change, so both are
    // checked again.
    if (isReady && context.mounted && auth.sessionIdentity === owner) {
      await context.stack.push({ view: () => <LineExchangeScreen exchange={view} /> });
    }
  } finally {
    await close();
    isPresenting = false;
  }
}
