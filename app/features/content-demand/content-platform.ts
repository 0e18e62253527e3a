import { buildSettings } from '../../base/build-settings.ts';

const { clientKind, clientWord } = buildSettings;

/** Where this client's signals come from. */
export const contentPlatform: string = clientKind.replaceAll('-', '_');

const clientPlatforms: readonly string[] = [`${clientWord}_web`, `${clientWord}_android`];

/** One of the shop's own applications, for phones or for browsers. */
export function isClientPlatform(platform: string): boolean {
  return clientPlatforms.includes(platform);
}

/** Everywhere that signals can come from, the shop's website included. */
export function isContentPlatform(platform: unknown): platform is string {
  return platform === 'wordpress' || (typeof platform === 'string' && isClientPlatform(platform));
}
