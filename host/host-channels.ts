import type { HostCalls, PageCalls } from '../app/platform/contract.ts';
import type {
  ArgumentOf,
  PageCall,
  PhoneEvent,
  PhoneEvents,
  PhoneMethods,
} from '../app/platform/phone-methods.ts';
import { type HostValue, NoHandlerError } from '../app/platform/platform.ts';
import type { Port } from '../app/platform/port.ts';

export type Page = Port<PageCalls>;

/** Answers one method; a thrown `HostError` reaches the caller as it is. */
export type ChannelMethod = (argument: HostValue, page: Page) => HostValue | Promise<HostValue>;

/** Answers to methods of one channel, as the list has them. */
export type ChannelMethods<Channel extends keyof PhoneMethods> = {
  readonly [Name in keyof PhoneMethods[Channel]]?: PhoneMethods[Channel][Name] extends (
    ...given: never
  ) => infer Answer
    ? (argument: ArgumentOf<PhoneMethods[Channel][Name]>, page: Page) => Answer | Promise<Answer>
    : never;
};

/** The named channels as the phone side sees them: what it answers, what it tells and what it asks. */
export class HostChannels {
  private readonly _methods = new Map<string, Map<string, ChannelMethod>>();
  /** The open pages, oldest first, with the event channels that each listens to. */
  private readonly _pages = new Map<Page, Set<string>>();

  /** Answers these methods from now on, instead of whoever answered them before. Gives their names. */
  answer<Channel extends keyof PhoneMethods, Methods extends ChannelMethods<Channel>>(
    channel: Channel,
    methods: Methods,
  ): readonly `${Channel} ${keyof Methods & string}`[] {
    const known = this._methods.get(channel) ?? new Map<string, ChannelMethod>();
    for (const [name, method] of Object.entries(methods)) known.set(name, method as ChannelMethod);
    this._methods.set(channel, known);
    return (Object.keys(methods) as (keyof Methods & string)[]).map((name) => `${channel} ${name}` as const);
  }

  /** Answers "no handler" from now on: to one method or, without a name, to the whole channel. */
  silence<Channel extends keyof PhoneMethods>(channel: Channel, method?: keyof PhoneMethods[Channel]): void {
    if (method === undefined) this._methods.delete(channel);
    else this._methods.get(channel)?.delete(String(method));
  }

  /** Whether a page listens to these events, so that their source has a reason to run. */
  isHeard(channel: keyof PhoneEvents): boolean {
    return [...this._pages.values()].some((channels) => channels.has(channel));
  }

  /** Tells every page; ends when they have heard it or are gone. */
  async emit(...[channel, event]: PhoneEvent): Promise<void> {
    await Promise.allSettled(
      [...this._pages.keys()].map((page) => page.remote.channels.event({ channel, event })),
    );
  }

  /** Asks the newest page. */
  invoke(...call: PageCall): Promise<HostValue> {
    const page = [...this._pages.keys()].at(-1);
    return page ? askPage(page, ...call) : Promise.reject(new NoHandlerError(call[0], call[1]));
  }

  /** Gives a new page its side of the channels, as long as it is open. */
  open(page: Page): HostCalls['channels'] {
    const heard = new Set<string>();
    this._pages.set(page, heard);
    void page.closed.then(() => this._pages.delete(page));
    return {
      invoke: async ({ channel, method, argument }) => {
        const answer = this._methods.get(channel)?.get(method);
        if (!answer) throw new NoHandlerError(channel, method);
        return answer(argument, page);
      },
      listen: async (channel) => void heard.add(channel),
      unlisten: async (channel) => void heard.delete(channel),
    };
  }
}

/** For an answer that only this page can give. */
export function askPage({ remote }: Page, ...[channel, method, argument]: PageCall): Promise<HostValue> {
  return remote.channels.invoke({ channel, method, argument: argument ?? null });
}
