/*
 * Answers a few calls in the browser window itself and passes the others on to the host through
 * `PortChannels`. An `invoke` is looked up by channel and method joined with a space; calls that
 * come from the host for the window go to a handler.
 */
import type { ChannelAnswers, HostCalls } from './contract.ts';
import type { PhoneMethodName } from './phone-methods.ts';
import type { HostValue } from './platform.ts';
import { PortChannels } from './port-channels.ts';

type WindowAnswer = (argument: HostValue) => Promise<HostValue>;

/** What only the browser window itself can do, by channel and method. */
const windowAnswers: Readonly<Record<string, WindowAnswer>> = {
  'zelvora/platform galleryImmersive': async (immersive) => {
    // Anything but true means leaving. `exitFullscreen` rejects when nothing is full screen, hence
    // the check.
    if (immersive === true) await document.documentElement.requestFullscreen();
    else if (document.fullscreenElement) await document.exitFullscreen();
    return null;
  },
} satisfies Partial<Record<PhoneMethodName, WindowAnswer>>;

/** The phone's channels in a browser window. */
export class BrowserChannels extends PortChannels {
  constructor(host: HostCalls['channels'], known: ChannelAnswers) {
    super(host, known);
    this.handle('zelvora/host_window', async (method, argument) => {
      // Loaded with the first such call, so a window that gets none never fetches it.
      const { answerHostWindow } = await import('./host-window.ts');
      return answerHostWindow(method, argument);
    });
  }

  override invoke(channel: string, method: string, argument: HostValue = null): Promise<HostValue> {
    const answer = windowAnswers[`${channel} ${method}`];
    return answer ? answer(argument) : super.invoke(channel, method, argument);
  }
}
