import { ChangeNotifier } from '../../base/change-notifier.ts';

/** The address bar around the application, where there is one. A phone has none, so nothing happens here. */
export class BrowserHistory {
  push(_location: string): void {}
  replace(_location: string): void {}
  back(): void {}
}

/** Which places of the shop a messenger's window has shown. It begins, and on a phone stays, at the shop's root. */
export class MiniAppBrowserHistory extends ChangeNotifier {
  readonly browser = new BrowserHistory();
  readonly location = '/';
}
