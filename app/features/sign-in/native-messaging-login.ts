import type { Listenable } from '../../base/change-notifier.ts';
import type { NativeMessenger } from './native-messenger.ts';

export type MessagingPhase =
  | 'starting'
  | 'waiting'
  | 'exchanging'
  | 'signedIn'
  | 'denied'
  | 'rateLimited'
  | 'expired'
  | 'consumed'
  | 'cancelled'
  | 'unavailable'
  | 'failed'
  | 'uncertain';

/** One sign-in through the shop's bot on a messenger. */
export interface NativeMessagingLogin extends Listenable {
  readonly messenger: NativeMessenger;
  /** The bot hands out a code that the shopper types, instead of asking for a confirmation. */
  readonly botCode: boolean;
  readonly phase: MessagingPhase;
  /** No phase will follow. */
  readonly finished: boolean;
  /** Shown here and in the bot, so that the shopper can compare. */
  readonly comparisonCode: string | undefined;
  readonly botOpened: boolean;
  readonly canCommit: boolean;
  begin(): Promise<void>;
  openBot(launcher: (link: string) => Promise<boolean>): Promise<boolean>;
  check(isVisible: () => boolean): Promise<void>;
  submitPrivateCode(code: string, isVisible: () => boolean): Promise<void>;
  cancel(): void;
  dispose(): void;
}

/** Whether a text can be the code that a bot hands out. */
export function validPrivateCode(text: string): boolean {
  return /^[0-9a-fA-F]{12}$/.test(text);
}
