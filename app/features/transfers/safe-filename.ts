import { ArgumentError } from '../../base/errors.ts';
import { utf8Length } from '../../base/utf8.ts';

const mostCharacters = 160;
const mostBytes = 255;

/** A name that every disk takes and that leads nowhere else. Application packages are refused. */
export function safeFilename(name: string): string {
  let safe = name
    .trim()
    .replace(/[<>:"/\\|?*\x00-\x1f]/g, '-')
    .replace(/[.\s]+$/, '');
  if (safe === '') safe = 'download';
  // Long names lose their beginning, so that the extension stays.
  safe = safe.slice(-mostCharacters);
  if (safe.toLowerCase() === 'download.part') safe = 'download-file.part';
  if (/^(con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i.test(safe)) safe = `file-${safe}`;
  // Persian letters take two bytes each; half a character is none, and a space in front would not last.
  while (utf8Length(safe) > mostBytes || /^[\s\uDC00-\uDFFF]/.test(safe)) safe = safe.slice(1);
  if (/\.apk$/i.test(safe)) throw new ArgumentError('Application updates use the verified update flow');
  return safe;
}
