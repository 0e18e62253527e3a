import type { JsonObject } from '../../base/json.ts';

/** Tells the shop how updates go, if the shopper agrees. Nothing is recorded or sent: @notAvailable */
export class UpdateEventSync {
  /** Events are being recorded. */
  readonly enabled: boolean = false;
  private _disposed = false;

  get disposed(): boolean {
    return this._disposed;
  }

  async configure(_enabled: boolean): Promise<void> {}

  async wake(): Promise<void> {}

  /** The application could be used; true when that was recorded. */
  async usableLaunch(): Promise<boolean> {
    return false;
  }

  /** The shopper sees the offer of the package with this digest; true when that was recorded. */
  async offerDisplayed(_sha256: string): Promise<boolean> {
    return false;
  }

  dispose(): void {
    this._disposed = true;
  }
}

/** Whether the shop takes such events from this version. */
export function updateEventsAdmitted(_bootstrap: JsonObject): boolean {
  return false;
}
