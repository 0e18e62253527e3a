import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { startSampleShop } from '../../../sample-shop/server.ts';
import { systemClock } from '../../base/clock.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { AuthController } from '../sign-in/auth-controller.ts';
import { PhoneLinkController } from '../sign-in/phone-link-controller.ts';
import { MergeController } from './view/merge-controller.ts';

/** Nima has an account by Google, Sara one by phone; both are the same person. */
export const nima = 104;
export const sara = 101;
const saraPhone = '+989120000001';

/** A phone on which the Google account is open, with the sample shop behind it. */
export async function openMergeScene() {
  const shop = await startSampleShop({ products: 20 });
  const device = createTestPlatform({ names: shopNames(shop.port) });
  device.host.phone.googleAccounts = shop.shop.google;
  device.host.phone.googleChoices.push('nima@mail.example');
  const { secureStore } = device.platform;

  const scene = {
    shop: shop.shop,
    phone: device.host.phone,
    secureStore,
    /** What the phone's clock is ahead of the shop's, in milliseconds. */
    clockAhead: 0,
    flushes: 0,
    completions: 0,
    auth: start(),
    merge: undefined as unknown as MergeController,

    /** The merge page opens. */
    open(): MergeController {
      scene.merge?.dispose();
      scene.merge = new MergeController(
        scene.auth,
        async () => void scene.flushes++,
        async () => void scene.completions++,
        { vault: secureStore },
      );
      return scene.merge;
    },

    /** The application is killed and starts again. */
    async restart(): Promise<void> {
      scene.merge?.dispose();
      scene.auth.dispose();
      scene.auth = start();
      await scene.auth.restore();
    },

    async signInByPhone(phone = saraPhone): Promise<void> {
      await scene.auth.requestOtp(phone, false);
      await scene.auth.verifyOtp(scene.code(phone));
    },

    code: (phone = saraPhone) => shop.shop.textMessages.last.get(phone)?.code ?? '',

    /** What the phone's page does on behalf of the merge. */
    async provePhone(phone = saraPhone): Promise<void> {
      const link = new PhoneLinkController(scene.auth, true);
      await link.refreshEligibility();
      await link.request(phone, false);
      await link.verify(scene.code(phone));
      link.dispose();
    },

    /** Opens the page, with both proofs given. */
    async review(): Promise<MergeController> {
      await scene.provePhone();
      const merge = scene.open();
      await merge.initialize();
      return merge;
    },

    async close(): Promise<void> {
      scene.merge?.dispose();
      scene.auth.dispose();
      await device.dispose();
      await shop.close();
    },
  };

  function start(): AuthController {
    const { platform } = device;
    const clock = { ...systemClock, now: () => Date.now() + scene.clockAhead };
    const http = new BoundedHttp(platform.http, clock, platform.preferences);
    const auth = new AuthController(shopOrigin.toString(), http, { platform });
    auth.googleServerClientId = shop.shop.google.clientId;
    return auth;
  }

  await scene.auth.signInWithGoogle();
  return scene;
}

export type MergeScene = Awaited<ReturnType<typeof openMergeScene>>;
