import { spawn } from 'node:child_process';
import { platform } from 'node:os';

export function canShowWindows(): boolean {
  return platform() !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** Opens an address in the browser of this machine; no shell ever reads it. */
export function openOutside(url: string): boolean {
  if (!canShowWindows()) return false;
  const openers: Partial<Record<NodeJS.Platform, readonly string[]>> = {
    darwin: ['open'],
    win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  };
  const [program = 'xdg-open', ...words] = openers[platform()] ?? [];
  const opener = spawn(program, [...words, url], { stdio: 'ignore', detached: true });
  opener.on('error', () => undefined); // nothing here can open it: the address is printed as well
  opener.unref();
  return true;
}
