/*
 * Answers calls about the phone itself: its version, links, stores, pictures and the record of
 * sign-in steps. Most answers are read from the host's state at the moment of the call, so a
 * change between two calls shows in the second. `distributionContext` stands outside the channel
 * because the catalog exchange also decides by it whether the application may be shared.
 */
import { appendFileSync, readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { arch, platform as system } from 'node:os';
import { join } from 'node:path';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { DistributionContext } from '../../app/platform/phone-methods.ts';
import { HostError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

/** The phone's odds and ends. */
export function platform(host: Host) {
  const { phone, device, folder, updates } = host;
  // Both witness methods must share this one log, since it holds the last number in memory.
  const witnesses = new WitnessLog(join(folder.path, 'otp-witnesses.log'));
  return host.channels.answer('zelvora/platform', {
    getDistributionContext: () => distributionContext(phone.installerMarket),
    appVersion: () => ({
      package_name: buildSettings.applicationId,
      version_code: updates.installed.code,
      version_name: updates.installed.name,
      install_epoch_seconds: updates.installed.at,
    }),
    deviceInfo: () => ({
      packageName: buildSettings.applicationId,
      versionCode: updates.installed.code,
      sdkInt: 34,
      updateDirectory: folder.updates,
      installedApkPath: updates.installedPath ?? null,
    }),
    cancelUpdate: () => null,
    deviceReport: () => ({
      version_code: updates.installed.code,
      sdk_int: 34,
      manufacturer: 'zelvora',
      model: `Stand-in host on ${system()}`,
      abi: arch() === 'arm64' ? 'arm64-v8a' : 'x86_64',
      ram_class: 'high',
      form_factor: 'phone',
    }),

    initialLink: () => {
      const link = phone.initialLink;
      // The link is given out once: a later call gets null unless a new link has been set, so the
      // same one isn't followed twice.
      phone.initialLink = null;
      return link;
    },
    openUnsupportedLink: (argument) => {
      const { url } = argument ?? {};
      // Only web addresses reach the device; another scheme, such as `file:`, gives false.
      return typeof url === 'string' && /^https?:\/\//i.test(url) && device.openOutside(url);
    },
    openStoreListing: (argument) => {
      const { market } = argument ?? {};
      return { opened: typeof market === 'string' && phone.markets.includes(market) };
    },
    openNotificationSettings: () => {
      host.notifications.keep({ permission: 1 });
      return null;
    },

    // No cue of its own was played: the application falls back to the toolkit's.
    interactionFeedback: () => false,
    setLauncherAppearance: (look) => look === 'system' || look === 'light' || look === 'dark',
    galleryImmersive: () => null,
    saveGalleryCard: async (argument) => {
      const { name, bytes } = argument ?? {};
      // Comes before the argument is looked at: without permission even a bad name throws, where
      // otherwise it gives null.
      if (!phone.picturesAllowed) throw new HostError('gallery_card_permission');
      // The pattern admits no path separator, which keeps the file inside the pictures folder:
      // `zelvora-12-3.png` passes, `../zelvora-12-3.png` doesn't.
      if (typeof name !== 'string' || !/^zelvora-[0-9]+-[0-9]+\.png$/.test(name)) return null;
      if (!(bytes instanceof Uint8Array)) return null;
      // With `wx` the write fails if the name is taken, so an earlier picture is never
      // overwritten.
      await writeFile(join(folder.pictures, name), bytes, { flag: 'wx' });
      return 'Pictures';
    },

    recordNativeOtpWitness: (event) => witnesses.add(event),
    // Takes the next number in the same row, but doesn't tell it to the caller.
    recordNativeOtpAutofill: (event) => {
      witnesses.add(event);
      return null;
    },
  });
}

/**
 * The build's flavour decides, not the installer: a build of another flavour stays 'direct' even
 * if a market installed it.
 */
export function distributionContext(installer: 'myket' | 'bazaar' | null): DistributionContext {
  const { flavour } = buildSettings as { flavour: string };
  return flavour === 'myket' || flavour === 'bazaar'
    ? { schema_version: 2, distribution: 'store', installer_market: installer, marketplace: flavour }
    : { schema_version: 1, distribution: 'direct', installer_market: installer };
}

/** The steps of each sign-in by code, numbered without gaps for as long as the data folder lives. */
class WitnessLog {
  private readonly _file: string;
  private _last: number | undefined;

  constructor(file: string) {
    this._file = file;
  }

  add(event: unknown): number {
    // The file is counted once, and before the new line is added: with two lines there the new one
    // gets 3, but counted afterwards it would get 4.
    this._last ??= this._count();
    appendFileSync(this._file, `${JSON.stringify(event)}\n`, { mode: 0o600 });
    return ++this._last;
  }

  private _count(): number {
    try {
      // Each event ends with a line break, and JSON escapes those inside it. Two events therefore
      // split into three parts, and 3 - 1 gives 2.
      return readFileSync(this._file, 'utf8').split('\n').length - 1;
    } catch {
      return 0; // the first sign-in of this folder
    }
  }
}
