import { createCipheriv, createHash } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import { buildSettings } from '../../app/base/build-settings.ts';

const blockBytes = 65_536;
/** One block in so many changes from one version to the next. */
const changedOneIn = 40;

export function sha256(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex');
}

/** The version in which a block got its present content. */
function editionOf(block: number, version: number): number {
  for (let edition = version; edition > 1; edition--)
    if ((block + edition * 7) % changedOneIn === 0) return edition;
  return 1;
}

let noise: Buffer | undefined;

/** A made-up package of the application: the same version always has the same bytes, much like those of the one before. */
export function appPackage(version: number, bytes: number): Buffer {
  noise ??= createCipheriv('aes-128-ctr', Buffer.alloc(16), Buffer.alloc(16)).update(Buffer.alloc(4_194_301));
  const all = Buffer.allocUnsafe(bytes);
  for (let at = 0, block = 0; at < bytes; at += blockBytes, block++) {
    const from = (block * 7919 + editionOf(block, version) * 104_729) % (noise.length - blockBytes);
    noise.copy(all, at, from, from + blockBytes);
  }
  return all;
}

/** The patch that makes one package out of an older one: what both have in the same place is copied. */
export function packagePatch(
  base: { readonly version: number; readonly bytes: Buffer },
  target: { readonly version: number; readonly bytes: Buffer },
): Buffer {
  const header = Buffer.from(
    JSON.stringify({
      base_bytes: base.bytes.length,
      target_bytes: target.bytes.length,
      from_version_code: base.version,
      to_version_code: target.version,
      package: buildSettings.applicationId,
      base_sha256: sha256(base.bytes),
      target_sha256: sha256(target.bytes),
    }),
  );
  const headerLength = Buffer.alloc(4);
  headerLength.writeUInt32LE(header.length);
  const parts: Buffer[] = [Buffer.from('ZVLD1\r\n\0', 'latin1'), headerLength, header];
  for (let at = 0; at < target.bytes.length; at += blockBytes) {
    const block = target.bytes.subarray(at, at + blockBytes);
    if (block.equals(base.bytes.subarray(at, at + blockBytes))) {
      const copy = Buffer.alloc(13);
      copy.writeBigInt64LE(BigInt(at), 1);
      copy.writeUInt32LE(block.length, 9);
      parts.push(copy);
    } else {
      const insert = Buffer.alloc(5, 1);
      insert.writeUInt32LE(block.length, 1);
      parts.push(insert, block);
    }
  }
  return gzipSync(Buffer.concat([...parts, Buffer.of(255)]), { level: 1 });
}
