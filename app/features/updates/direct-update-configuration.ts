/** Where the application finds its own updates. */
export class DirectUpdateConfiguration {
  /** The address of the release manifest. This version knows none and never updates itself. */
  readonly manifest: string | undefined;

  static resolve(_offer: {
    /** The distribution allows direct updates. */
    directUpdates: boolean;
    bootstrapKnown: boolean;
    endpoint: string | undefined;
    selfUpdate: boolean;
  }): DirectUpdateConfiguration {
    return new DirectUpdateConfiguration();
  }
}
