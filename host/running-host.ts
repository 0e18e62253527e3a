import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What a running host leaves in its data folder for the developer's commands. */
export interface RunningHost {
  readonly port: number;
  readonly secret: string;
}

/** Leaves the note; returns the function that removes it. */
export function announceHost(folder: string, running: RunningHost): () => void {
  const note = join(folder, 'host.json');
  try {
    writeFileSync(note, JSON.stringify(running), { mode: 0o600 });
  } catch (error) {
    console.error('Commands will not find this host:', (error as Error).message); // a full disk, for one
  }
  return () => rmSync(note, { force: true });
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
