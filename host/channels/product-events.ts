import { createHash } from 'node:crypto';
import { appendFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildSettings } from '../../app/base/build-settings.ts';
import { isInteger, parseObject } from '../../app/base/json.ts';
import type { Unread } from '../../app/platform/phone-methods.ts';
import type { Host } from '../host.ts';

/** Hands a product's public data to other applications, and tells the chosen one what is looked at. */
export function productEvents({ channels, device, folder, phone }: Host) {
  const targetFile = join(folder.path, 'product-receiver.json');
  const noticesFile = join(folder.path, 'product-notices.log');

  const target = (): string | undefined => {
    try {
      const { package: name } = parseObject(readFileSync(targetFile, 'utf8'));
      // An application that was taken off the phone hears nothing more.
      return typeof name === 'string' && phone.receivers.includes(name) ? name : undefined;
    } catch {
      return undefined; // none was chosen
    }
  };

  return channels.answer('zelvora/platform', {
    sharePublicProduct: (argument) => {
      const product = publicProduct(argument);
      return product === undefined
        ? false
        : device.takeShared({ text: JSON.stringify(product), subject: null, file: null });
    },
    productEventTarget: () => target() ?? null,
    inspectProductTarget: (argument) => {
      const name = argument?.package;
      return typeof name === 'string' && phone.receivers.includes(name)
        ? { package: name, identity: identityOf(name) }
        : null;
    },
    setProductTarget: (argument) => {
      if (argument === null) {
        rmSync(targetFile, { force: true });
        return true;
      }
      const { package: name, identity } = argument;
      // Another application may have come under the same name since it was inspected.
      if (typeof name !== 'string' || !phone.receivers.includes(name) || identity !== identityOf(name))
        return false;
      writeFileSync(targetFile, JSON.stringify({ package: name }), { mode: 0o600 });
      return true;
    },
    notifyProductOpened: (argument) => {
      const product = publicProduct(argument);
      const receiver = target();
      if (product && receiver !== undefined) {
        appendFileSync(noticesFile, `${JSON.stringify({ receiver, ...product })}\n`, { mode: 0o600 });
      }
      return null;
    },
  });
}

function publicProduct(
  argument: Unread<{ productId: number }>,
): { readonly id: number; readonly url: string } | undefined {
  const id = argument?.productId;
  if (!isInteger(id) || id < 1) return undefined;
  return { id, url: `https://${buildSettings.webAppHost}/product/id/${id}/` };
}

/** In place of the certificate with which a real application is signed. */
function identityOf(name: string): string {
  return createHash('sha256').update(`signer of ${name}`).digest('hex');
}
