import type { PhoneCall } from './phone-methods.ts';
import { type Channels, HostError, type HostValue, NoHandlerError } from './platform.ts';

/** Calls an optional method of the phone. Gives nothing when the phone lacks the method or refuses. */
export async function askPhone(
  channels: Pick<Channels, 'invoke'>,
  ...call: PhoneCall
): Promise<HostValue | undefined> {
  try {
    return await channels.invoke(...call);
  } catch (error) {
    if (error instanceof HostError || error instanceof NoHandlerError) return undefined;
    throw error;
  }
}
