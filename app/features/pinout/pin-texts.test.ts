/*
 * Checks the texts, colours, icons and column widths reckoned for the pins of the sample board
 * against fixed values.
 */
import { expect, test } from 'vitest';
import { pinColors } from './pin-colors.ts';
import { pinColumns } from './pin-columns.ts';
import { distinctPosition, pinIcon, severityOf, singleLineLabel, spokenPin } from './pin-texts.ts';
import { sampleBoard } from './sample-board.testing.ts';

const [main] = sampleBoard().sections;
const pins = main?.pins ?? [];

test('a pin says its name and, if that is another one, its position', () => {
  expect(pins.map((pin) => [singleLineLabel(pin), distinctPosition(pin), spokenPin(pin)])).toEqual([
    ['VCC', '1', 'VCC, 1'],
    ['GND', '', 'GND'],
    ['D1 TX', '3', 'D1\r\nTX, 3'],
    ['N/C', '4', 'N/C, 4'],
    ['N/A', '5', 'N/A, 5'],
    ['—', '6', '—, 6'],
  ]);
});

test('a label is black or white, whichever is read better; a colour that is none leaves the pin neutral', () => {
  expect(pins.slice(0, 3).map(pinColors)).toEqual([
    { background: '#ff0000', label: '#000000' },
    { background: '#0000ff', label: '#ffffff' },
    undefined,
  ]);
  expect(pins.slice(0, 2).map((pin) => [pinIcon(pin), severityOf(pin)])).toEqual([
    ['bolt-fill', 'danger'],
    [undefined, 'info'],
  ]);
});

test('columns are as wide as their longest texts, and have room for positions only where there are some', () => {
  // Three characters make 16 + 40 + 3 × 9 = 83, where 16 is 8 for a position of one digit plus 8;
  // the five of 'D1 TX' make 101.
  expect(pinColumns(main?.gridAt(0) ?? [], 1)).toEqual([
    { gutter: 16, width: 83 },
    { gutter: 16, width: 83 },
    { gutter: 16, width: 101 },
  ]);
  // GND has no distinct position and so no gutter: 40 + 3 × 9 × 2 = 94.
  expect(pinColumns([pins.slice(1, 2)], 2)).toEqual([{ gutter: 0, width: 94 }]);
  // At scale 1 the same sum is only 67, so the least width of 72 counts.
  expect(pinColumns([pins.slice(1, 2)], 1)).toEqual([{ gutter: 0, width: 72 }]);
});
