import type { BoardPin } from '../../domain/pinout-section.ts';
import { distinctPosition, singleLineLabel } from './pin-texts.ts';

/** How wide the pins of a displayed column are, in points. */
export interface PinColumn {
  /** The room for positions beside the pins; 0 when there are none. */
  readonly gutter: number;
  readonly width: number;
}

/** Reckoned from the length of the texts, which takes no measuring; `textScale` is how much larger texts are shown. */
export function pinColumns(grid: readonly (readonly BoardPin[])[], textScale: number): readonly PinColumn[] {
  return (grid[0] ?? []).map((_, column) => {
    const pins = grid.flatMap((row) => row[column] ?? []);
    const position = Math.max(...pins.map((pin) => distinctPosition(pin).length));
    const label = Math.max(...pins.map((pin) => singleLineLabel(pin).length));
    const gutter = position > 0 ? position * 8 * textScale + 8 : 0;
    return { gutter, width: Math.max(72, gutter + 40 + label * 9 * textScale) };
  });
}
