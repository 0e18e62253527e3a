import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { ApplicationState, Platform } from '../../platform/platform.ts';
import type { BackgroundUpdateStatus } from './background-update-status.ts';

/** The phone's update service as the application sees it. No update is ever known: @notAvailable */
export class BackgroundUpdateController extends ChangeNotifier {
  readonly status: BackgroundUpdateStatus = {
    phase: 'unsupported',
    enabled: false,
    candidate: undefined,
    latest: undefined,
    verifiedReady: false,
    installedVersionCode: 0,
    checkedAt: undefined,
    outdatedSince: undefined,
    openRequested: false,
    errorCode: undefined,
  };
  readonly errorCode: string | undefined;
  /** A visit has begun, and the service has not answered yet. */
  readonly visitPending: boolean = false;
  /** A package was ready before this visit began: it must be installed now. */
  readonly mandatoryUpdate: boolean = false;

  constructor(_platform: Pick<Platform, 'channels' | 'preferences'>) {
    super();
  }

  /** The shopper has come to the application. */
  async beginVisit(): Promise<void> {}

  /** Tells the service where the release manifest lies. */
  async configure(_manifest: string | undefined, _options: { enabled: boolean }): Promise<void> {}

  /** True once for each notification that was tapped. */
  async consumeOpenRequest(): Promise<boolean> {
    return false;
  }

  /** Opens the installer; gives what came of it. */
  async install(): Promise<string> {
    return 'unsupported';
  }

  async checkIfStale(): Promise<void> {}

  lifecycle(_state: ApplicationState): void {}
}
