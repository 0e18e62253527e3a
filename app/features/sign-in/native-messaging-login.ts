import type { Listenable } from '../../base/change-notifier.ts';

export type NativeMessenger = 'telegram' | 'bale';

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
