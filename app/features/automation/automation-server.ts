import { notAvailable } from '../../base/not-available.ts';
import { type Channels, NoHandlerError } from '../../platform/platform.ts';

/** Lets a program beside the application drive it. No session is ever opened: @notAvailable */
export class AutomationServer {
  /** A session is open. */
  readonly active = false;
  /** A command has led to one of the store's tabs, which shows the store to new shoppers too. */
  readonly navigated = false;

  /** Answers the phone, which asks for sessions. Gives the way to stop. */
  listen(channels: Pick<Channels, 'handle'>): () => void {
    return channels.handle('zelvora/automation', (method) => {
      if (method === 'disable') return null;
      if (method === 'enable') throw notAvailable('automation');
      throw new NoHandlerError('zelvora/automation', method);
    });
  }

  async disable(): Promise<void> {}
}
