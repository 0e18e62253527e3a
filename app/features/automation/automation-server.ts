import type { JsonObject } from '../../base/json.ts';
import { notAvailable } from '../../base/not-available.ts';

/** Carries out a command of the program beside the application, and tells how the application stands after it. */
export type AutomationCommand = (method: string, params: JsonObject) => Promise<JsonObject>;

/** The door through which a program beside the application drives it. It never opens: @notAvailable */
export class AutomationServer {
  private readonly _onRevoked: () => void;

  /** `onRevoked` is called whenever a session ends. */
  constructor(_onCommand: AutomationCommand, onRevoked: () => void) {
    this._onRevoked = onRevoked;
  }

  /** Gives the port on which whoever knows the token is heard. */
  async enable(_token: string): Promise<number> {
    throw notAvailable('automation');
  }

  async disable(): Promise<void> {
    this._onRevoked();
  }
}
