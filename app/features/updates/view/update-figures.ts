/*
 * Formats sizes, versions and shares as Persian text for the update views.
 */
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { oneDecimal } from '../../transfers/transfer-texts.ts';

export function updateSizeText(bytes: number): string {
  // Units go in steps of 1024, so 2000 bytes are 1.95 kilobytes and appear as 2.0.
  if (bytes >= 1024 ** 3) return `${oneDecimal(bytes / 1024 ** 3)} گیگابایت`;
  if (bytes >= 1024 ** 2) return `${oneDecimal(bytes / 1024 ** 2)} مگابایت`;
  return bytes < 1024 ? `${persianDecimal(bytes)} بایت` : `${oneDecimal(bytes / 1024)} کیلوبایت`;
}

export function versionLabel(label: string, name: string | undefined, code: number | undefined): string {
  // Without a positive code the version is called unknown, even if it has a name.
  if (code === undefined || code <= 0) return `${label}، نامشخص`;
  const build = `ساخت ${persianDecimal(code)}`;
  return name ? `${label}، ${name} (${build})` : `${label}، ${build}`;
}

export function updatePercentText(share: number): string {
  return `${persianDecimal(Math.round(share * 100))}٪`;
}
