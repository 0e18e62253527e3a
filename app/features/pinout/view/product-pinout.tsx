import type { BoardPinout } from '../../../domain/board-pinout.ts';
import type { Preferences } from '../../../platform/platform.ts';

export interface ProductPinoutProps {
  readonly productId: number;
  readonly loadPinout: (productId: number) => Promise<BoardPinout | undefined>;
  /** Keeps what the shopper opened, turned and switched. */
  readonly preferences: Preferences;
  /** Follows the link to where the pinout comes from. */
  readonly onOpenSource: (url: string) => Promise<void> | void;
}

/** The card with the pins of a board; nothing for a product without any. @notAvailable */
export function ProductPinout(_props: ProductPinoutProps) {
  return null;
}
