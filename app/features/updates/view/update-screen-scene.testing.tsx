import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { buildSettings } from '../../../base/build-settings.ts';
import type { JsonObject } from '../../../base/json.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { type Channels, type HostValue, NoHandlerError } from '../../../platform/platform.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { BackgroundUpdateController } from '../background-update-controller.ts';
import { UpdateScreen, type UpdateScreenProps } from './update-screen.tsx';
import '../../../design/theme/theme.css';

const shop = `https://${buildSettings.storeHost}/apps/zelvora/`;

/** Release 2, as the update service describes it. */
export const release: JsonObject = {
  package: buildSettings.applicationId,
  version_code: 2,
  version_name: '2.0',
  min_sdk: 24,
  bytes: 100 * 1024 ** 2,
  sha256: 'a'.repeat(64),
  apk_url: `${shop}zelvora-2.apk`,
};

/** A phone whose update service says what the test lets it say, and remembers what it was told. */
export class ScriptedPhone {
  readonly device = new TestDevice();
  readonly calls: { readonly method: string; readonly argument: HostValue }[] = [];
  status: JsonObject;
  /** What else the phone does when it is asked. */
  answer: (method: string, argument: HostValue) => HostValue | undefined = () => undefined;

  constructor(status: JsonObject) {
    this.status = {
      phase: 'available',
      candidate: release,
      latest: release,
      installed_version_code: 1,
      installed_version_name: '1.0',
      checked_at: 1,
      enabled: true,
      connected: true,
      metering_known: true,
      metered: false,
      notifications_allowed: true,
      free_bytes: 8 * 1024 ** 3,
      ...status,
    };
  }

  readonly channels: Channels = {
    invoke: async (...[channel, method, argument = null]) => {
      const answer = this.answer(method, argument);
      if (channel !== 'zelvora/updates' && answer === undefined) throw new NoHandlerError(channel, method);
      if (method === 'status') return this.status;
      this.calls.push({ method, argument });
      return answer ?? null;
    },
    handle: () => () => undefined,
    listen: () => () => undefined,
  };

  get methods(): string[] {
    return this.calls.map(({ method }) => method);
  }
}

export async function showUpdateScreen(status: JsonObject = {}, props: UpdateScreenProps = {}) {
  const phone = new ScriptedPhone(status);
  const { channels, device } = phone;
  const controller = new BackgroundUpdateController(phone);
  const hub = { platform: { channels, device } } as unknown as AppState;
  const { screen, stack } = await renderPage(null, device, (pages) => (
    <TestHub hub={hub}>
      <ZvToastHost>{pages}</ZvToastHost>
    </TestHub>
  ));
  stack.open({ view: () => <UpdateScreen controller={controller} {...props} /> });
  return { screen, stack, phone, controller };
}
