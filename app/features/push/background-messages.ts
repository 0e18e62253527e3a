import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject } from '../../base/json.ts';
import { type Channels, HostError } from '../../platform/platform.ts';
import { RemoteMessage } from './remote-message.ts';

export type BackgroundMessageHandler = (message: RemoteMessage) => Promise<void>;

const channel = 'zelvora/push-client/background';

/**
 * Dispatches push messages that come while the application is closed to handlers, which the phone names by number. The
 * application has none: its own messages are events of `zelvora/push/events`.
 */
export async function dispatchBackgroundMessages(
  channels: Channels,
  handlers: ReadonlyMap<number, BackgroundMessageHandler> = new Map(),
): Promise<void> {
  channels.handle(channel, async (method, argument) => {
    if (method !== 'MessagingBackground#onMessage')
      throw new HostError('not_implemented', `${method} has not been implemented`);
    const { userCallbackHandle: handle, message } = isJsonObject(argument) ? argument : {};
    const handler = isInteger(handle) ? handlers.get(handle) : undefined;
    if (!handler) throw new FormatError('No such handler');
    try {
      if (!isJsonObject(message)) throw new FormatError('Not a message');
      await handler(RemoteMessage.parse(message));
    } catch (error) {
      console.debug('A push message in the background failed', error);
    }
    return null;
  });
  await channels.invoke(channel, 'MessagingBackground#initialized');
}
