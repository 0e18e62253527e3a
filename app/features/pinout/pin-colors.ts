import { luminance } from '../../design/theme/color-math.ts';
import type { BoardPin } from '../../domain/pinout-section.ts';

export interface PinColors {
  readonly background: string;
  readonly label: string;
}

/** The colours of a pin as the diagram gives them; nothing for one without a proper colour, which looks neutral. */
export function pinColors({ colorHex }: BoardPin): PinColors | undefined {
  if (!/^#[0-9a-fA-F]{6}$/.test(colorHex)) return undefined;
  const isLight = luminance(Number.parseInt(colorHex.slice(1), 16)) > 0.179;
  return { background: colorHex, label: isLight ? '#000000' : '#ffffff' };
}
