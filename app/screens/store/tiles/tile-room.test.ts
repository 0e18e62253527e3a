/*
 * Checks the limits between which `partNumberSize` shrinks a part number.
 */
import { expect, test } from 'vitest';
import { partNumberSize } from './tile-room.ts';

// At 0.6 per letter, 15 letters are 9 sizes wide: 130 / 9 ≈ 14.4, under 16.9 but above the floor
// of 13.
test.each([
  ['as designed, too long', 1, 'STM32F103C8T6-BLUEPILL', 13],
  ['large, with room', 1.3, 'UNO-R3', undefined],
  ['large, a little too long', 1.3, 'ESP32-DEVKIT-V1', 130 / 9],
  ['large, far too long', 1.3, 'STM32F103C8T6-BLUEPILL', 13],
])(
  'large letters give way to the end of a part number, ordinary ones do not: %s',
  (_, scale, label, size) => {
    const room = { width: 154, scaleText: (points: number) => points * scale };
    expect(partNumberSize(room, label, 130)).toBe(size);
  },
);
