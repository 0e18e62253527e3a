/*
 * Lets tests drive `LoginScreenState` without drawing it. The shop answers both code requests with
 * success unless a test replaces the answer, `events` records the focus moves and the finish, and
 * `message` calls the listeners that the state has registered through `sms`. `open` starts a state
 * on these parts and waits until it has settled.
 */
import { settle } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { AuthScene } from '../auth-scene.testing.ts';
import type { SmsAutofillMode } from '../sms-autofill.ts';
import { type LoginScreenOptions, LoginScreenState } from './login-screen-state.ts';

/** The sign-in page with nobody to draw it, and a phone that gets messages when the test says so. */
export class LoginScene extends AuthScene {
  /** What happened to the page, in order. */
  readonly events: string[] = [];
  readonly page = {
    isCurrent: true,
    canPop: true,
    finish: () => void this.events.push('finished'),
    focus: (field: string) => void this.events.push(field),
    // Not recorded, so the blur before each check of a code doesn't show up in `events`.
    blur: () => undefined,
  };
  /** How the phone can hear of codes. */
  mode: SmsAutofillMode = 'retriever';
  listening = false;
  private readonly _listeners = new Set<(code: string) => void>();

  constructor() {
    super();
    this.shop
      .on('/app-api/auth/otp/request', () => ({ body: this.challenge() }))
      .on('/app-api/auth/otp/verify', () => ({ body: this.session() }));
  }

  readonly sms = {
    start: async () => {
      this.listening = true;
      return this.mode;
    },
    stop: () => {
      this.listening = false;
    },
    codes: (listener: (code: string) => void) => {
      this._listeners.add(listener);
      return () => void this._listeners.delete(listener);
    },
  };

  challenge(more: JsonObject = {}): JsonObject {
    // Another code may be asked for after 60 seconds, and this one lasts 300; `more` comes last
    // and so overrides these.
    return { challenge_id: 'c1', retry_after: 60, expires_at: this.inSeconds(300), ...more };
  }

  message(code: string): void {
    for (const listener of this._listeners) listener(code);
  }

  async open(options: Partial<LoginScreenOptions> = {}): Promise<LoginScreenState> {
    const { auth, sms, page } = this;
    // Spread last, so a test can replace the scene's own parts too.
    const state = new LoginScreenState({ auth, sms, page, ...options });
    state.start();
    await settle();
    return state;
  }
}
