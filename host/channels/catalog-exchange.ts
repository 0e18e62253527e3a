import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { objectMap } from '../../app/base/json.ts';
import { NoHandlerError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';
import { ReceivedFiles } from '../received-files.ts';
import { distributionContext } from './platform.ts';

const channel = 'zelvora/catalog_exchange';

/** Brings the application the catalogs that other devices send, and offers them its own package. */
export function catalogExchange({ channels, device, folder, phone, updates }: Host) {
  return channels.answer(channel, {
    takeCatalog: () => {
      const received = receivedFiles(folder.path);
      const bytes = received.take();
      // One call brings one file: the application asks again for the next.
      if (received.hasMore) void announce(channels);
      return bytes;
    },
    shareApp: () => {
      const { distribution } = objectMap(distributionContext(phone.installerMarket));
      const { installedPath, installed } = updates;
      if (distribution !== 'direct' || !installedPath) return false;
      const file = {
        name: `zelvora-${installed.name}.apk`,
        mimeType: 'application/vnd.android.package-archive',
        bytes: new Uint8Array(readFileSync(installedPath)),
      };
      return device.takeShared({ text: null, subject: null, file });
    },
  });
}

/** A file comes from another device. An application that is closed finds it when it is opened. */
export async function receiveFile({ channels, folder }: Host, path: string): Promise<void> {
  receivedFiles(folder.path).receive(path);
  await announce(channels);
}

async function announce(channels: Host['channels']): Promise<void> {
  try {
    await channels.invoke(channel, 'incoming');
  } catch (error) {
    if (!(error instanceof NoHandlerError)) throw error;
  }
}

function receivedFiles(data: string): ReceivedFiles {
  return new ReceivedFiles(join(data, 'Received'));
}
