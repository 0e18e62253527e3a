/*
 * Carries calls and events between the page and the host, in both directions. Calls from the page
 * go out through `invoke`, unless their answer was given at construction. Calls from the host come
 * in through `calls`, which looks up the handlers and listeners that `handle` and `listen` have
 * registered. Both maps hold lists that are replaced and not changed, so a loop under way keeps
 * the list it began with.
 */
import { reportError } from '../base/report-error.ts';
import type { ChannelAnswers, ChannelCall, HostCalls, PageCalls } from './contract.ts';
import type { PageMethods } from './phone-methods.ts';
import { type ChannelHandler, type Channels, type HostValue, NoHandlerError } from './platform.ts';

/** Whoever stands at the other end may call anything. */
export type Handler = (method: string, argument: HostValue) => Promise<HostValue> | HostValue;
type Listener = (event: HostValue) => void;

export class PortChannels implements Channels {
  private readonly _host: HostCalls['channels'];
  private readonly _known: Readonly<Record<string, HostValue | undefined>>;
  private readonly _handlers = new Map<string, readonly Handler[]>();
  private readonly _listeners = new Map<string, readonly Listener[]>();

  /** What is `known` needs no way to the host. */
  constructor(host: HostCalls['channels'], known: ChannelAnswers = {}) {
    this._host = host;
    this._known = known;
  }

  async invoke(channel: string, method: string, argument: HostValue = null): Promise<HostValue> {
    const known = this._known[`${channel} ${method}`];
    // Null is a full answer; only undefined sends the call to the host. The argument plays no part
    // in a known answer.
    if (known !== undefined) return known;
    return this._host.invoke({ channel, method, argument });
  }

  handle<Channel extends keyof PageMethods>(channel: Channel, handler: ChannelHandler<Channel>): () => void {
    // Newest first: after A and then B the list is [B, A], so A is asked only when B throws a
    // `NoHandlerError`.
    this._handlers.set(channel, [handler as Handler, ...(this._handlers.get(channel) ?? [])]);
    return () => {
      const left = this._handlers.get(channel)?.filter((other) => other !== handler) ?? [];
      this._handlers.set(channel, left);
    };
  }

  listen(channel: string, listener: Listener): () => void {
    const listeners = this._listeners.get(channel) ?? [];
    this._listeners.set(channel, [...listeners, listener]);
    // The host is told only of the first listener; later ones share its events.
    if (listeners.length === 0) ignoreLostHost(this._host.listen(channel));
    return () => {
      const before = this._listeners.get(channel) ?? [];
      const left = before.filter((other) => other !== listener);
      this._listeners.set(channel, left);
      // Stopping twice finds `before` empty and sends no second `unlisten`.
      if (before.length > 0 && left.length === 0) ignoreLostHost(this._host.unlisten(channel));
    };
  }

  readonly calls: PageCalls['channels'] = {
    /** The newest handler that knows the method answers. */
    invoke: async ({ channel, method, argument }: ChannelCall) => {
      for (const handler of this._handlers.get(channel) ?? []) {
        try {
          // The `await` is needed: without it a rejected promise would slip past this catch, and
          // older handlers would not be asked.
          return await handler(method, argument);
        } catch (error) {
          if (!(error instanceof NoHandlerError)) throw error;
        }
      }
      throw new NoHandlerError(channel, method);
    },
    event: async ({ channel, event }) => {
      for (const listener of this._listeners.get(channel) ?? []) {
        try {
          listener(event);
        } catch (error) {
          // One failing listener must not keep the event from the others.
          reportError(error);
        }
      }
    },
  };
}

/** Fire and forget, for calls whose answer says nothing: they fail only when the host is gone. */
export function ignoreLostHost(call: Promise<unknown>): void {
  call.catch(() => undefined);
}
