/*
 * Builds the board that the pinout tests share, as JSON that BoardPinout.fromJson reads. The pins
 * of the main section differ in state, colour and texts, and the section 'single' lies in the
 * group 'inner', itself inside 'side', so that nesting is covered too. Tests expect these exact
 * values, so a change here must be carried over to them.
 */
import type { JsonObject } from '../../base/json.ts';
import { BoardPinout } from '../../domain/board-pinout.ts';

/**
 * Later spreads win, so `more` may replace any default, as GND does with its position. The default
 * position counts row by row in a grid of three columns: row 1, column 0 gives 4.
 */
const pin = (row: number, column: number, designator: string, more: JsonObject = {}): JsonObject => ({
  ...{ row, column, designator, id: `${row}-${column}`, state: 'pin', position: `${row * 3 + column + 1}` },
  ...more,
});

/** A small board with a pin of every kind: two rows of three pins, and a single one in a group. */
export function sampleBoard(productId = 7): BoardPinout {
  // An empty parent puts a group at the top.
  const group = (id: string, parent: string, fa: string) => ({ id, parent_id: parent, name: { fa } });
  return BoardPinout.fromJson(
    {
      schema_version: 1,
      product_id: productId,
      source_product_id: 7,
      groups: [group('side', '', 'کنار برد'), group('inner', 'side', 'درون')],
      sections: [
        {
          ...{ id: 'main', name: { fa: 'پایه‌ها', en: 'Pins' }, rows: 2, columns: 3, rotation: 0 },
          pins: [
            pin(0, 0, 'VCC', {
              color_hex: '#ff0000',
              icon: 'power',
              value: { min: 3, max: 5, unit: 'V' },
              aliases: ['VDD', '5V'],
              description: { en: 'Power' },
              functions: [{ fa: 'تغذیه' }, {}],
              note: { fa: 'بیش از ۵ ولت برد را می‌سوزاند.' },
              severity: 'danger',
            }),
            pin(0, 1, 'GND', { color_hex: '#0000ff', position: 'GND' }),
            pin(0, 2, 'D1\r\nTX', { color_hex: 'red' }),
            pin(1, 0, 'x', { state: 'nc' }),
            pin(1, 1, '', { state: 'na' }),
            pin(1, 2, '', { state: 'missing' }),
          ],
        },
        {
          ...{ id: 'single', group_id: 'inner', name: { fa: 'پایهٔ تکی' }, rows: 1, columns: 1, rotation: 0 },
          pins: [pin(0, 0, 'A0')],
        },
      ],
      source: { url: 'https://docs.example/board', label: '' },
    },
    productId,
  );
}
