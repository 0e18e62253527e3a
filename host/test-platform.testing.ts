import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DeviceReport } from '../app/platform/contract.ts';
import type { HostValue, Platform } from '../app/platform/platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import { localWires } from '../app/platform/wire.ts';
import { Host } from './host.ts';
import type { ChannelMethod } from './host-channels.ts';
import type { NameTable } from './network.ts';

/** In a test either end may also say what no sound one would. */
interface AnyChannels {
  invoke(channel: string, method: string, argument?: HostValue): Promise<HostValue>;
}
interface AnyPageChannels extends AnyChannels {
  handle(
    channel: string,
    handler: (method: string, argument: HostValue) => HostValue | Promise<HostValue>,
  ): () => void;
  listen(channel: string, listener: (event: HostValue) => void): () => void;
}
interface AnyHostChannels extends AnyChannels {
  answer(channel: string, methods: Readonly<Record<string, ChannelMethod>>): void;
  silence(channel: string, method?: string): void;
  emit(channel: string, event: HostValue): Promise<void>;
}
export type TestHost = Host & { readonly channels: AnyHostChannels };

export interface TestPlatformOptions {
  /** Host names and the loopback ports of the test's servers; nothing else can be reached. */
  readonly names?: NameTable;
  /** A folder of the caller's, to start again on what an earlier platform left; it stays. */
  readonly folder?: string;
  /** Answers by channel and method. */
  readonly channels?: Readonly<Record<string, Readonly<Record<string, ChannelMethod>>>>;
  readonly device?: Partial<DeviceReport>;
}

export interface TestPlatform {
  readonly platform: Platform & { readonly channels: AnyPageChannels };
  /**
   * The other side: `host.channels` answers, tells and asks, `host.device` is the phone in the hand,
   * `host.network.online` its reception.
   */
  readonly host: TestHost;
  /** Ends everything and, unless the folder was given, deletes what was stored. */
  dispose(): Promise<void>;
}

/** The application's platform with the real host behind it, both in this process. */
export function createTestPlatform(options: TestPlatformOptions = {}): TestPlatform {
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'zelvora-'));
  const host: TestHost = new Host({ folder, names: options.names ?? {}, outside: false });
  for (const [channel, methods] of Object.entries(options.channels ?? {})) {
    host.channels.answer(channel, methods);
  }
  void host.device.change(options.device ?? {});
  const [pageEnd, hostEnd] = localWires();
  host.connect(hostEnd);
  const { platform } = createPortPlatform(pageEnd, host.pageStart());
  return {
    platform,
    host,
    async dispose() {
      await host.close();
      if (!options.folder) rmSync(folder, { recursive: true, force: true });
    },
  };
}
