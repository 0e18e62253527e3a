import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { answerCommand } from './commands.ts';
import { Host } from './host.ts';
import { HostServer } from './host-server.ts';
import { openOutside } from './open-outside.ts';
import { builtPage, type PageFiles, sourcePage } from './page-files.ts';
import { startShop } from './sample-shop.ts';
import { shopNames } from './shop-names.ts';

export interface ApplicationOptions {
  /** Any free port when it is left out. */
  readonly port?: number;
  readonly folder: string;
  /** Serves the finished build instead of the sources. */
  readonly built?: boolean;
  /** Lets the shop's names lead to the real shop instead of the sample shop. */
  readonly realShop?: boolean;
}

export interface Application {
  /** Where the page is, with a "/" at its end. */
  readonly address: string;
  readonly host: Host;
  close(): Promise<void>;
}

/** What a running host leaves in its data folder for the developer's commands. */
export interface RunningHost {
  readonly port: number;
  readonly secret: string;
}

/** Starts the sample shop, the host and the page. */
export async function startApplication(options: ApplicationOptions): Promise<Application> {
  const folder = resolve(options.folder);
  if (await isRunning(folder)) throw new Error(`Another host already keeps its data in ${folder}`);
  const shop = options.realShop ? undefined : await startShop(folder);
  const host = new Host({ folder, names: shop ? shopNames(shop.port) : {} });
  host.device.openOutside = openOutside;
  let page: PageFiles | undefined;
  const server = new HostServer(
    host,
    (request, response) => page?.handler(request, response),
    (words) => answerCommand(host, words),
  );
  const port = await server.listen(options.port ?? 0);
  page = options.built ? builtPage(() => server) : await sourcePage(() => server, folder);
  const running: RunningHost = { port, secret: server.door.secret };
  const note = join(folder, 'host.json');
  writeFileSync(note, JSON.stringify(running), { mode: 0o600 });
  return {
    address: `http://127.0.0.1:${port}/`,
    host,
    async close() {
      rmSync(note, { force: true });
      await page?.close();
      await server.close();
      await host.close();
      await shop?.close();
    },
  };
}

/** The host that keeps its data in a folder, when it left a note there. */
export function readRunningHost(folder: string): RunningHost | undefined {
  try {
    return JSON.parse(readFileSync(join(folder, 'host.json'), 'utf8')) as RunningHost;
  } catch {
    return undefined; // no note: no host
  }
}

/** Gives a command to the running host and its answer back. */
export async function sendCommand({ port, secret }: RunningHost, words: readonly string[]): Promise<string> {
  const response = await fetch(`http://127.0.0.1:${port}/host-command`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${secret}` },
    body: JSON.stringify(words),
  });
  const answer = await response.text();
  if (!response.ok) throw new Error(answer || `The host answered ${response.status}`);
  return answer;
}

async function isRunning(folder: string): Promise<boolean> {
  const running = readRunningHost(folder);
  if (!running) return false;
  // A killed host leaves its note behind; then nobody answers there.
  return sendCommand(running, ['ping']).then(
    () => true,
    () => false,
  );
}
