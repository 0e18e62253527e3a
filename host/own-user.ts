import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';
import { endianness } from 'node:os';

/**
 * False when a connection within this machine comes from another user than the one who started the host, or
 * root, and when whoever opened it has gone. Only Linux tells whose a connection is; wherever the system does
 * not tell, everybody who uses the machine counts as the same person.
 */
export function isOwnUser({ remoteAddress = '', remotePort = 0, localPort = 0 }: Socket): boolean {
  const own = process.getuid?.();
  if (own === undefined) return true;
  const theirEnd = written(remoteAddress, remotePort);
  const ourEnd = written('127.0.0.1', localPort);
  const theirLine = new RegExp(`${theirEnd} \\w*${ourEnd} (\\w+)(?: +\\S+){3} +(\\d+) +\\d+ +(\\d+)`);
  let isOpen = true;
  // The list changes while it is read, and may then lack a line.
  for (let tries = 0; tries < 3; tries++) {
    const list = read('/proc/net/tcp');
    const [, state, user, inode] = theirLine.exec(list) ?? theirLine.exec(read('/proc/net/tcp6')) ?? [];
    if (user !== undefined) {
      // Of a connection that its owner has closed, the system no longer knows whose it was.
      const isOwned = state === '01' || inode !== '0';
      return isOwned && ([0, own, starter(own)].includes(Number(user)) || isUnknown(Number(user)));
    }
    isOpen = list.includes(`${ourEnd} ${theirEnd} 01`) || !list.includes(` ${ourEnd} `);
  }
  return isOpen; // their end may lie where this system does not see it
}

/** Who typed the command, when it was started through sudo: the browser is hers. */
function starter(own: number): number {
  return Number(process.env.SUDO_UID ?? own);
}

/** Some containers name everybody outside "nobody". */
function isUnknown(user: number): boolean {
  return user === 65_534 && !/^ *0 +0 +4294967295$/m.test(read('/proc/self/uid_map'));
}

function read(file: string): string {
  try {
    return readFileSync(file, 'latin1');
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
