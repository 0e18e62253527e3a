/*
 * Runs OtpCells against plain arrays in place of real inputs. Each case types into one cell, then
 * compares the code, the cells, the focus and the number of edits in one go.
 */
import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { emptyCell, OtpCells } from './otp-cells.ts';

/** Six inputs as a browser has them, which a test types into. */
function open(code = '') {
  const controller = new ValueNotifier(code);
  const shown = Array<string>(6).fill(emptyCell);
  let focused: number | undefined;
  let edits = 0;
  const inputs = {
    write: (cell: number, text: string) => void (shown[cell] = text),
    focus: (cell: number) => void (focused = cell),
  };
  const cells = new OtpCells(controller, inputs, () => edits++);
  cells.readCode();
  return {
    controller,
    cells,
    type(cell: number, text: string) {
      // The text stands in the cell before change hears of it, as in a browser. A rejected letter
      // therefore vanishes only if change writes the cell back.
      shown[cell] = text;
      cells.change(cell, text);
    },
    get state() {
      const seen = shown.map((text) => (text === emptyCell ? '_' : text)).join('');
      return [controller.value, seen, focused, edits];
    },
  };
}

// The columns are the code before, the cell, its new text and the state after. For '12345' in cell
// 4 there is room for two digits, so '12' is kept and the focus stops at cell 5.
test.each([
  ['a digit, beside what keeps an empty cell open', '', 0, `${emptyCell}۴`, ['4', '4_____', 1, 1]],
  ['a digit over another', '123456', 2, '9', ['129456', '129456', 3, 1]],
  ['the last digit', '12345', 5, `${emptyCell}6`, ['123456', '123456', 5, 1]],
  ['a whole code, wherever it is pasted', '', 3, 'کد: 482 913', ['482913', '482913', 5, 1]],
  ['a part of a code', '', 1, `${emptyCell}۱۲۳`, ['123', '_123__', 4, 1]],
  ['more than there is room for', '', 4, '12345', ['12', '____12', 5, 1]],
  ['a letter', '12', 1, 'x', ['12', '12____', undefined, 0]],
  ['a deleted digit', '123', 1, '', ['13', '1_3___', undefined, 1]],
  ['a deletion in an empty cell', '12', 2, '', ['1', '1_____', 1, 1]],
  ['a deletion where nothing is before', '', 0, '', ['', '______', undefined, 1]],
])('%s', (_, before, cell, text, after) => {
  const scene = open(before);
  scene.type(cell, text);
  expect(scene.state).toEqual(after);
});

// Eight Persian digits come out as six Latin ones. After dispose the cells no longer follow the
// controller, so emptying it leaves '123456' standing.
test('what the owner of the code writes is shown, and is no edit', () => {
  const scene = open();
  scene.controller.value = '۱۲۳۴۵۶۷۸';
  expect(scene.state.slice(1)).toEqual(['123456', undefined, 0]);
  scene.cells.dispose();
  scene.controller.value = '';
  expect(scene.state[1]).toBe('123456');
});
