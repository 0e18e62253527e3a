import type { BoundedHttp } from '../../data/bounded-http.ts';
import { AuthController, type AuthOptions } from '../sign-in/auth-controller.ts';

/**
 * The session of who uses the shop inside a messenger. Nobody can sign in there yet, and every request for an account
 * is refused: the kind of its session says so to all who ask.
 */
export class MiniAppCustomerAuthController extends AuthController {
  readonly webSignInAvailable = false;
  readonly phoneSignInAvailable = false;

  constructor(baseUrl: string, client: BoundedHttp, options: Omit<AuthOptions, 'kind'>) {
    super(baseUrl, client, { ...options, kind: 'mini-app' });
  }

  async signInOnWebsite(): Promise<false> {
    return false;
  }
}
