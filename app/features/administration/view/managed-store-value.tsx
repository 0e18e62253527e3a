import type { ReactNode } from 'react';
import type { AuthController } from '../../sign-in/auth-controller.ts';

interface ManagedStoreValueProps {
  readonly auth: AuthController;
  /** The product whose title is shown inside. */
  readonly productId?: number;
  /** The currency whose rate is shown inside. */
  readonly currency?: 'USD' | 'CNY';
  /** The shop has confirmed another title or rate. */
  readonly onUpdated: () => void;
  readonly children: ReactNode;
}

/** A title or rate that the shop's own people will be able to correct where it stands: @notAvailable */
export function ManagedStoreValue({ children }: ManagedStoreValueProps) {
  return children;
}
