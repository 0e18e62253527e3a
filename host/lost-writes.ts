import { readFileSync } from 'node:fs';

const headerBytes = 32;
const frameHeaderBytes = 24;

/**
 * Whether SQLite's log of the latest writes holds some behind a damaged place. SQLite goes back to the last write
 * before that, and says nothing. What a killed process had only half written was never acknowledged, and is no loss.
 */
export function hasLostWrites(logFile: string): boolean {
  let log: Buffer;
  try {
    log = readFileSync(logFile);
  } catch {
    return false; // everything stands in the database itself
  }
  if (log.length < headerBytes) return false;
  const frameBytes = frameHeaderBytes + log.readUInt32BE(8);
  const isBigEndian = (log.readUInt32BE(0) & 1) === 1;
  const sums: Sums = [0, 0];
  addUp(sums, log.subarray(0, 24), isBigEndian);
  const hasHeader = isSum(sums, log, 24);
  if (!hasHeader) return log.length > headerBytes;
  let isWhole = true;
  for (let at = headerBytes; at + frameBytes <= log.length; at += frameBytes) {
    const frame = log.subarray(at, at + frameBytes);
    // An older round of the log may have left longer traces.
    const isOfThisRound = frame.subarray(8, 16).equals(log.subarray(16, 24));
    addUp(sums, frame.subarray(0, 8), isBigEndian);
    addUp(sums, frame.subarray(frameHeaderBytes), isBigEndian);
    isWhole &&= isOfThisRound && isSum(sums, frame, 16);
    const endsWrite = frame.readUInt32BE(4) !== 0;
    if (!isWhole && isOfThisRound && endsWrite) return true;
  }
  return false;
}

type Sums = [number, number];

/** The format's own running sum over pairs of numbers. */
function addUp(sums: Sums, bytes: Buffer, isBigEndian: boolean): void {
  let [a, b] = sums;
  for (let at = 0; at < bytes.length; at += 8) {
    a = (a + b + (isBigEndian ? bytes.readUInt32BE(at) : bytes.readUInt32LE(at))) >>> 0;
    b = (b + a + (isBigEndian ? bytes.readUInt32BE(at + 4) : bytes.readUInt32LE(at + 4))) >>> 0;
  }
  sums[0] = a;
  sums[1] = b;
}

function isSum([a, b]: Sums, bytes: Buffer, at: number): boolean {
  return bytes.readUInt32BE(at) === a && bytes.readUInt32BE(at + 4) === b;
}
