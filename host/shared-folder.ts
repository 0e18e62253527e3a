import { mkdir, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { SharedContent } from './host-device.ts';

/** Stands in for the applications that a phone could share with: everything lands in one folder. */
export function sharedFolder(folder: string): (content: SharedContent) => Promise<boolean> {
  return async ({ text, subject, file }) => {
    await mkdir(folder, { recursive: true });
    const name = join(folder, new Date().toISOString().replaceAll(':', '-'));
    const words = [subject, text].filter((part) => part !== null).join('\n\n');
    if (words) await writeFile(`${name}.txt`, words);
    // Of the shared name only the kind of file is taken over: a name may hold anything.
    if (file) await writeFile(`${name}${/^\.[a-z0-9]{1,8}$/i.exec(extname(file.name)) ?? ''}`, file.bytes);
    return true;
  };
}
