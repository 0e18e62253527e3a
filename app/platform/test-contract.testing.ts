import type { CallNames, ChannelCall, DeviceReport, PageStart } from './contract.ts';
import type { HostValue } from './platform.ts';

type Call<Input = void, Output = void> = (input: Input) => Promise<Output>;

export interface ChannelMethodName {
  readonly channel: string;
  readonly method: string;
}

/** What a view test may do with its host, which runs in the test runner's process. */
export interface TestHostCalls {
  readonly host: {
    /** Makes a new host; answers with the path of its page port. */
    start: Call<
      {
        readonly shop: boolean | 'own';
        /** Who is signed in: a sample account, or a new one. */
        readonly account: number | 'new' | null;
        readonly device: Partial<DeviceReport>;
        readonly answers: readonly ChannelMethodName[];
      },
      { readonly path: string; readonly start: PageStart }
    >;
    /** From now on the test itself answers this method. */
    answer: Call<ChannelMethodName>;
    silence: Call<{ readonly channel: string; readonly method: string | null }>;
    emit: Call<{ readonly channel: string; readonly event: HostValue }>;
    invoke: Call<ChannelCall, HostValue>;
    change: Call<Partial<DeviceReport>>;
    back: Call<void, boolean>;
    loseNextAnswer: Call<string>;
    setOnline: Call<boolean>;
    /** The code in the last message that the shop has sent to a phone ("+98…"). */
    codeFor: Call<string, string>;
  };
}

export interface TestPageCalls {
  readonly channels: { answer: Call<ChannelCall, HostValue> };
}

export const testHostCallNames: CallNames<TestHostCalls> = {
  host: {
    start: true,
    answer: true,
    silence: true,
    emit: true,
    invoke: true,
    change: true,
    back: true,
    loseNextAnswer: true,
    setOnline: true,
    codeFor: true,
  },
};

export const testPageCallNames: CallNames<TestPageCalls> = { channels: { answer: true } };
