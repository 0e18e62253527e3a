/** What the account's event reader does. */
export type AccountEventActivity = 'active' | 'stopped';

/** The account's event reader runs for a shopper who is there, while no websocket tells the same. */
export function accountEventActivity(situation: {
  readonly sessionIdentity: string | undefined;
  /** The shop offers the reading. */
  readonly offered: boolean;
  readonly websocketConnected: boolean;
  readonly foreground: boolean;
}): AccountEventActivity {
  const { sessionIdentity, offered, websocketConnected, foreground } = situation;
  const isNeeded = sessionIdentity !== undefined && offered && !websocketConnected && foreground;
  return isNeeded ? 'active' : 'stopped';
}
