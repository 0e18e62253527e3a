import { inject } from 'vitest';
import type { DeviceReport } from './contract.ts';
import { type HostValue, NoHandlerError, type Platform } from './platform.ts';
import { Port } from './port.ts';
import { createPortPlatform } from './port-platform.ts';
import { SocketWire } from './socket-wire.ts';
import {
  type TestHostCalls,
  type TestPageCalls,
  testHostCallNames,
  testPageCallNames,
} from './test-contract.testing.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the test runner's hosts listen. */
    readonly testHost: { readonly port: number; readonly token: string };
  }
}

type ChannelMethod = (argument: HostValue) => HostValue | Promise<HostValue>;

export interface BrowserTestPlatformOptions {
  /**
   * Whether the shop's names lead to the sample shop; without it nothing can be reached. Other tests change the accounts
   * there meanwhile: who minds has one of her "own".
   */
  readonly shop?: boolean | 'own';
  /** Signed in from the start: a sample account by its number, or a shopper of the test's own. */
  readonly account?: number | 'new';
  /** Answers by channel and method. */
  readonly channels?: Readonly<Record<string, Readonly<Record<string, ChannelMethod>>>>;
  readonly device?: Partial<DeviceReport>;
}

export interface BrowserTestPlatform {
  readonly platform: Platform;
  readonly host: BrowserTestHost;
  dispose(): void;
}

/** For view tests: the application's platform with the real host behind it, which runs beside the browser. */
export async function createBrowserTestPlatform(
  options: BrowserTestPlatformOptions = {},
): Promise<BrowserTestPlatform> {
  const control = new Port<TestHostCalls>(openWire('/control'), testHostCallNames);
  const host = new BrowserTestHost(control.remote.host);
  const answers = Object.entries(options.channels ?? {}).flatMap(([channel, methods]) =>
    Object.entries(methods).map(([method, answer]) => host.remember(channel, method, answer)),
  );
  control.serve<TestPageCalls>({ channels: { answer: (call) => host.answer(call) } }, testPageCallNames);
  const { path, start } = await control.remote.host.start({
    shop: options.shop ?? options.account !== undefined,
    account: options.account ?? null,
    device: options.device ?? {},
    answers,
  });
  const { platform, port } = createPortPlatform(openWire(path), start, {
    loadWebView: async () => (await import('./browser-web-view.ts')).BrowserWebView,
  });
  return {
    platform,
    host,
    dispose() {
      port.close();
      control.close();
    },
  };
}

function openWire(path: string): SocketWire {
  const { port, token } = inject('testHost');
  return new SocketWire(new WebSocket(`ws://127.0.0.1:${port}${path}`, ['zelvora-host', token]));
}

/** The host as a view test holds it: what `createTestPlatform` gives in Node, from afar. */
class BrowserTestHost {
  private readonly _host: TestHostCalls['host'];
  private readonly _methods = new Map<string, ChannelMethod>();

  constructor(host: TestHostCalls['host']) {
    this._host = host;
  }

  readonly channels = {
    answer: async (channel: string, methods: Readonly<Record<string, ChannelMethod>>): Promise<void> => {
      for (const [method, answer] of Object.entries(methods)) {
        await this._host.answer(this.remember(channel, method, answer));
      }
    },
    silence: (channel: string, method?: string): Promise<void> =>
      this._host.silence({ channel, method: method ?? null }),
    emit: (channel: string, event: HostValue): Promise<void> => this._host.emit({ channel, event }),
    invoke: (channel: string, method: string, argument: HostValue = null): Promise<HostValue> =>
      this._host.invoke({ channel, method, argument }),
  };

  readonly device = {
    change: (part: Partial<DeviceReport>): Promise<void> => this._host.change(part),
    back: (): Promise<boolean> => this._host.back(),
  };

  readonly network = {
    loseNextAnswer: (partOfUrl = ''): Promise<void> => this._host.loseNextAnswer(partOfUrl),
    setOnline: (online: boolean): Promise<void> => this._host.setOnline(online),
  };

  /** The code in the last message that the shop has sent to a phone ("+98…"). */
  codeFor(phone: string): Promise<string> {
    return this._host.codeFor(phone);
  }

  /** Keeps an answer of the test's own; the host asks for it by name. */
  remember(channel: string, method: string, answer: ChannelMethod): { channel: string; method: string } {
    this._methods.set(`${channel} ${method}`, answer);
    return { channel, method };
  }

  async answer(call: { channel: string; method: string; argument: HostValue }): Promise<HostValue> {
    const answer = this._methods.get(`${call.channel} ${call.method}`);
    if (!answer) throw new NoHandlerError(call.channel, call.method);
    return answer(call.argument);
  }
}
