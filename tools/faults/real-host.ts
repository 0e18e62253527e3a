/*
 * Runs the host program as a child process and talks to it over a WebSocket, as a page would.
 * Starting it yields the calls that everything else goes through, so it must have finished before
 * anything is run, cleared or killed. A kill during a call is followed by a fresh start on the
 * same folder, and the shop's count of answers together with the stored entries then tells whether
 * the call had left a trace.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocket } from 'ws';
import type { PageDocument } from '../../app/platform/page-platform.ts';
import type { Platform } from '../../app/platform/platform.ts';
import { createPortPlatform } from '../../app/platform/port-platform.ts';
import { SocketWire } from '../../app/platform/socket-wire.ts';
import { askLikeABrowser, likeABrowser } from '../../host/like-a-browser.ts';
import type { HostCall, HostCalls, PhoneHost } from './phone-host.ts';
import type { ShopPort } from './shop-port.ts';

/** The real host in a process of its own, reached as a page reaches it, and killed without a warning. */
export class RealHost implements PhoneHost {
  /**
   * One folder serves every process that this object starts, so a restarted host can find what the
   * killed one had stored.
   */
  private readonly _folder = mkdtempSync(join(tmpdir(), 'zelvora-faults-'));
  private readonly _shop: ShopPort;
  private _process: ChildProcess | undefined;
  private _calls: HostCalls | undefined;

  constructor(shop: ShopPort) {
    this._shop = shop;
  }

  async start(): Promise<void> {
    const program = join(import.meta.dirname, 'host-process.ts');
    const host = spawn(process.execPath, [program, this._folder, String(await this._shop.listen())], {
      stdio: ['pipe', 'pipe', 'inherit'],
      env: { ...process.env, NODE_COMPILE_CACHE: join(tmpdir(), 'zelvora-faults-code') },
    });
    this._process = host;
    // The first output of the child is taken as its address. Without the race, a child that dies
    // early would leave this waiting for output that never comes. The losing promise rejects when
    // the host is killed later, but the race has already handled it.
    const [line] = await Promise.race([once(host.stdout, 'data'), failsWith(host)]);
    const address = String(line).trim();
    const { origin } = new URL(address);
    const start = (await (await askLikeABrowser(address)).json()) as PageDocument;
    const { path = '', token = '' } = start.socket ?? {};
    const { url, headers } = likeABrowser(new URL(path, origin));
    const socket = new WebSocket(url, ['zelvora-host', token], { origin, headers });
    const { platform } = createPortPlatform(new SocketWire(socket as unknown as globalThis.WebSocket), start);
    this._calls = callsOf(platform);
  }

  run<T>(call: HostCall<T>): Promise<T> {
    if (!this._calls) throw new Error('The host has not started');
    return call(this._calls);
  }

  async killDuring(call: HostCall<unknown>): Promise<boolean> {
    // This copies the number out of the getter, so it stays the old count: with 7 here and 8 after
    // the kill, the call has reached the shop.
    const { answered } = this._shop;
    const before = await this._stored();
    this.run(call).catch(() => undefined); // it ends with the host
    await anyMoment();
    await this._kill();
    // Requests that the dead host had sent may still be running in the shop. Reading the count or
    // the store before they end could report no effect and then see one.
    await this._shop.hostGone();
    await this.start();
    return this._shop.answered > answered || (await this._stored()) !== before;
  }

  /** Forgets everything, for the next history. */
  async clear(): Promise<void> {
    await this.run(async ({ secureStore }) => {
      for (const key of (await secureStore.readAll()).keys()) await secureStore.delete(key);
    });
  }

  async close(): Promise<void> {
    await this._kill();
    this._shop.close();
    rmSync(this._folder, { recursive: true, force: true });
  }

  private async _kill(): Promise<void> {
    const host = this._process;
    // A process that has ended emits no second exit event, so waiting for one would hang. After
    // SIGKILL the exit code stays null and only the signal code is set, hence both checks.
    if (!host || host.exitCode !== null || host.signalCode !== null) return;
    const gone = once(host, 'exit');
    host.kill('SIGKILL');
    await gone;
  }

  private _stored(): Promise<string> {
    return this.run(async ({ secureStore }) => JSON.stringify([...(await secureStore.readAll())]));
  }
}

async function failsWith(host: ChildProcess): Promise<never> {
  const [code] = await once(host, 'exit');
  throw new Error(`The host ended with ${code} before it had started`);
}

function callsOf({ secureStore, http }: Platform): HostCalls {
  return {
    secureStore,
    send: async (request) => {
      const { status, headerList, body } = await http.send(request);
      const chunks: Uint8Array[] = [];
      for await (const chunk of body) chunks.push(chunk);
      return { status, headers: headerList, body: Buffer.concat(chunks) };
    },
  };
}

/** Somewhere within the millisecond or two that a call takes; no seed can tell where. */
async function anyMoment(): Promise<void> {
  // A draw of 0.4 makes this one millisecond. Sleeping in between gives the event loop its turn,
  // so that the call can really set out meanwhile.
  const until = performance.now() + Math.random() * 2.5;
  while (performance.now() < until) await sleep(0);
}
