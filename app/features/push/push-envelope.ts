/** One account event that came as a push message. */
export interface PushEnvelope {
  readonly eventId: string;
  readonly kind: string;
  /** The shopper tapped its notification. */
  readonly opened: boolean;
}
