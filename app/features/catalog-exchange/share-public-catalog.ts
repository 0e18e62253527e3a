import { requestUuid } from '../../base/uuid.ts';
import type { Device, Files } from '../../platform/platform.ts';

const fileName = 'zelvora.catalog';
const mimeType = 'application/vnd.zelvora.catalog+json';

/**
 * Offers a catalog file to the phone's other applications; true when one took it. `stillWanted` is asked just before
 * the share sheet opens. Nothing of the file stays behind.
 */
export async function sharePublicCatalog(
  { files, device }: { readonly files: Files; readonly device: Pick<Device, 'share'> },
  bytes: Uint8Array,
  stillWanted: () => boolean,
): Promise<boolean> {
  const folder = `${files.directories.temporary}/public-index-${requestUuid()}`;
  const path = `${folder}/${fileName}`;
  try {
    await files.write(path, bytes);
    await files.flush(path);
    if (!stillWanted()) return false;
    return await device.share({ file: { name: fileName, mimeType, bytes } });
  } finally {
    for (const rest of [path, folder]) await files.delete(rest).catch(() => undefined); // the phone clears the folder itself
  }
}
