import type { PhoneCall } from './phone-methods.ts';
import { type Channels, HostError, type HostValue, NoHandlerError } from './platform.ts';

/** Asks the phone for something that it may not have or not want to do: then there is no answer. */
export async function askPhone(channels: Channels, ...call: PhoneCall): Promise<HostValue | undefined> {
  try {
    return await channels.invoke(...call);
  } catch (error) {
    if (error instanceof HostError || error instanceof NoHandlerError) return undefined;
    throw error;
  }
}
