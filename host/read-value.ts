import type { HostValue } from '../app/platform/platform.ts';

/** JSON, or a bare word as the text that it is. */
export function readValue(text: string): HostValue {
  try {
    return JSON.parse(text) as HostValue;
  } catch {
    return text;
  }
}
