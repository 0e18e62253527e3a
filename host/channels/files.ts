import { randomUUID } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { objectMap } from '../../app/base/json.ts';
import { HostError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';
import { askPage } from '../host-channels.ts';

const packageType = 'application/vnd.android.package-archive';
/** What this machine only shows. Of anything else, which it might run, the folder is opened. */
const shown = /\.(pdf|zip|txt|csv|png|jpe?g|webp|step|stl)$/i;

/** Opens finished downloads outside the application, and brings it the files that the shopper chooses. */
export function files({ channels, device, folder, phone }: Host) {
  const downloads = join(folder.support, 'downloads') + sep;
  return channels.answer('ir.zelvora.app/files', {
    openDownload: (argument) => {
      const { path, mimeType } = argument ?? {};
      const isDownload = typeof path === 'string' && path.startsWith(downloads);
      // The application is never updated on this road, whatever a file calls itself.
      if (!isDownload || /\.apk$/i.test(path) || mimeType === packageType) throw new HostError('refused');
      const file = folder.open(path);
      return device.openOutside(pathToFileURL(shown.test(file) ? file : dirname(file)).href);
    },
    pickRequestFile: async (argument, page) => {
      const { extensions, maxBytes } = argument ?? {};
      const wanted = {
        extensions: Array.isArray(extensions) ? extensions.map(String) : [],
        maxBytes: Number(maxBytes),
      };
      const atHand = phone.filesAtHand.shift();
      const chosen = atHand
        ? { name: basename(atHand), bytes: await readFile(atHand) }
        : objectMap(await askPage(page, 'zelvora/host_window', 'pickFile', wanted));
      const { name, bytes } = chosen;
      if (typeof name !== 'string' || !(bytes instanceof Uint8Array)) return null;
      const attachments = join(folder.support, 'request-attachments');
      await mkdir(attachments, { recursive: true });
      const path = join(attachments, `${randomUUID()}${/^\.[a-z0-9]{1,8}$/i.exec(extname(name))?.[0] ?? ''}`);
      await writeFile(path, bytes);
      return { path, name };
    },
  });
}
