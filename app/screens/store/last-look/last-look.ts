import { isJsonObject, type JsonValue, parseJson } from '../../../base/json.ts';
import type { Preferences } from '../../../platform/platform.ts';

/** One thing that is seen on a screen. */
export interface ShownPart {
  /** In points from the left and the top: where it begins, and how large it is. */
  readonly box: readonly [x: number, y: number, width: number, height: number];
  /** How it is painted; nothing for the shop's logo. */
  readonly style: Readonly<Record<string, string>> | undefined;
  /** A text, or "#" and the name of an icon. */
  readonly text: string | undefined;
}

export const lastLookKey = 'store.last_look';

/** The store as it was last seen, ready to be drawn before anything else has loaded. */
export function readLastLook(preferences: Preferences): readonly ShownPart[] {
  const look = parseJson(preferences.getString(lastLookKey) ?? '');
  if (!isJsonObject(look) || look.screen !== presentScreen()) return [];
  const { styles, parts } = look;
  if (!Array.isArray(styles) || !Array.isArray(parts)) return [];
  return parts.flatMap((part) => readPart(part, styles));
}

/** Nothing is to be shown at the next start before the application has made up its mind. */
export function forgetLastLook(preferences: Preferences): void {
  if (preferences.has(lastLookKey)) void preferences.remove(lastLookKey);
}

/** A look fits only a screen of the same size, in the same theme, with texts of the same size. */
export function presentScreen(): string {
  const { dataset, style } = document.documentElement;
  const textSize = style.getPropertyValue('--text-14');
  return [innerWidth, innerHeight, dataset.brightness, dataset.palette, textSize].join(' ');
}

function readPart(part: JsonValue, styles: readonly JsonValue[]): readonly ShownPart[] {
  if (!Array.isArray(part)) return [];
  const [x, y, width, height, style, text] = part;
  if (typeof x !== 'number' || typeof y !== 'number') return [];
  if (typeof width !== 'number' || typeof height !== 'number' || typeof style !== 'number') return [];
  const paint = styles[style];
  const isPaint = isJsonObject(paint) && Object.values(paint).every((value) => typeof value === 'string');
  return [
    {
      box: [x, y, width, height],
      style: isPaint ? (paint as Record<string, string>) : undefined,
      text: typeof text === 'string' ? text : undefined,
    },
  ];
}
