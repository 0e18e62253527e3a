import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';
import { endianness } from 'node:os';

/**
 * Whether a connection within this machine comes from the user who runs the host, or from root. Only Linux
 * tells whose a connection is; elsewhere everybody who uses the machine counts as the same person.
 */
export function isOwnUser({ remoteAddress = '', remotePort = 0, localPort = 0 }: Socket): boolean {
  const own = process.getuid?.();
  if (own === undefined) return true;
  const theirEnd = written(remoteAddress, remotePort);
  const ourEnd = written('127.0.0.1', localPort);
  let isListed = false;
  // The list changes while it is read, and may then lack a line.
  for (let tries = 0; tries < 3; tries++) {
    const list = connections();
    // An open connection: of one that its owner has closed, the system no longer knows whose it was.
    const [, user] = new RegExp(`${theirEnd} \\w*${ourEnd} 01(?: +\\S+){3} +(\\d+)`).exec(list) ?? [];
    if (user !== undefined) return [0, own].includes(Number(user));
    isListed ||= list.includes(`${ourEnd} ${theirEnd}`);
  }
  return !isListed; // a system that does not even list our own end tells nothing
}

function connections(): string {
  try {
    return readFileSync('/proc/net/tcp', 'latin1') + readFileSync('/proc/net/tcp6', 'latin1');
  } catch {
    return '';
  }
}

/** One end of a connection as the system lists it; in the second list more stands before it. */
function written(address: string, port: number): string {
  const bytes = Buffer.from(address.split('.').map(Number));
  if (endianness() === 'LE') bytes.reverse();
  return `${bytes.toString('hex')}:${port.toString(16).padStart(4, '0')}`.toUpperCase();
}
