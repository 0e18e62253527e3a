/*
 * Feeds hand-made JSON diagrams to `BoardPinout.fromJson` and checks what is refused, with which
 * message, and what is read. Small builders make a sound diagram of product 12, and a test
 * overrides the one part it is about. Whatever a test doesn't override must therefore stay valid,
 * or another check would answer first.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../base/json.ts';
import { BoardPinout } from './board-pinout.ts';

/**
 * Pins are laid out row by row, so pin `at` of a section with 3 columns sits at row `at / 3`,
 * column `at % 3`. `more` comes last and can contradict the pins: 2 × 3 makes 6 pins, and `rows:
 * 3` then asks for 9.
 */
function section(id: string, rows = 1, columns = 1, more: JsonObject = {}): JsonObject {
  const pins = Array.from({ length: rows * columns }, (_, at) => ({
    row: Math.floor(at / columns),
    column: at % columns,
    state: 'pin',
    id: `p${at}`,
    designator: `D${at}`,
  }));
  return { id, rows, columns, rotation: 0, pins, ...more };
}

function pinout(more: JsonObject = {}): JsonObject {
  return { schema_version: 1, product_id: 12, source_product_id: 3, sections: [section('a')], ...more };
}

const many = (count: number, make: (at: number) => JsonObject) =>
  Array.from({ length: count }, (_, at) => make(at));
/**
 * Row and column stand before the spread, so a test can move the pin or spoil its place.
 */
const onePin = (pin: JsonObject) => section('a', 1, 1, { pins: [{ row: 0, column: 0, ...pin }] });
/**
 * One throw covers the wrong product or schema as well as the counts, so rows about size expect
 * this message too.
 */
const identity = 'Invalid board pinout identity';
const groupsOrSections = 'Invalid pinout groups or sections';
const hierarchy = 'Invalid pinout group hierarchy';
const shape = 'Invalid pinout section';
const coordinate = 'Invalid pinout coordinate';

// Sizes lie one past the limit: 16 × 32 twice is 1024 pins, and the third section adds one. The
// last row has two faults and fixes their order: sections are built, and their pins judged, before
// the identity is compared.
test.each<[string, JsonObject, string]>([
  ['another product', { product_id: 13 }, identity],
  ['another schema', { schema_version: 2 }, identity],
  ['no sections', { sections: [] }, identity],
  ['25 sections', { sections: many(25, (at) => section(`s${at}`)) }, identity],
  ['49 groups', { groups: many(49, (at) => ({ id: `g${at}` })) }, identity],
  ['1025 pins', { sections: [section('a', 16, 32), section('b', 16, 32), section('c')] }, identity],
  ['a section twice', { sections: [section('a'), section('a')] }, groupsOrSections],
  ['a group without id', { groups: [{}] }, groupsOrSections],
  ['an unknown group', { sections: [section('a', 1, 1, { group_id: 'g' })] }, groupsOrSections],
  ['an unknown parent', { groups: [{ id: 'a', parent_id: 'b' }] }, hierarchy],
  ['its own parent', { groups: [{ id: 'a', parent_id: 'a' }] }, hierarchy],
  [
    'a circle',
    {
      groups: [
        { id: 'a', parent_id: 'b' },
        { id: 'b', parent_id: 'a' },
      ],
    },
    hierarchy,
  ],
  ['a missing pin', { sections: [section('a', 2, 3, { rows: 3 })] }, shape],
  ['an odd turn', { sections: [section('a', 1, 1, { rotation: 45 })] }, shape],
  ['a pin outside', { sections: [onePin({ row: 1, state: 'nc' })] }, coordinate],
  ['a place as text', { sections: [onePin({ row: '0', state: 'nc' })] }, coordinate],
  ['an unknown state', { sections: [onePin({ state: 'on' })] }, 'Invalid pin state'],
  ['a nameless pin', { sections: [onePin({ state: 'pin', id: 'x' })] }, 'Invalid pin designator'],
  [
    'a bad pin before a bad identity',
    { product_id: 13, sections: [onePin({ state: 'on' })] },
    'Invalid pin state',
  ],
])('a diagram with %s is refused', (_, fault, message) => {
  expect(() => BoardPinout.fromJson(pinout(fault), 12)).toThrow(message);
});

test('the largest diagram is read', () => {
  const sections = [section('a', 16, 32), section('b', 16, 32, { group_id: 'g0' })];
  // The groups form one chain, g0 under g1 up to g47 at the top. Parents are listed after their
  // children, so they must be looked up among all groups, not just those already passed.
  const groups = many(48, (at) => ({ id: `g${at}`, parent_id: at === 47 ? '' : `g${at + 1}` }));
  expect(BoardPinout.fromJson(pinout({ sections, groups }), 12).groups).toHaveLength(48);
});

test('a source that is not safely reachable is dropped alone', () => {
  const source = (url: string) =>
    BoardPinout.fromJson(pinout({ source: { label: ' X ', url } }), 12).sourceUrl?.toString();
  expect(source(' https://x.example/a ')).toBe('https://x.example/a');
  // Had the address spoiled the diagram, `fromJson` would throw here instead of giving no address.
  expect(source('http://x.example/a')).toBeUndefined();
  expect(source('https://x.example:8443/a')).toBeUndefined();
});

test.each<[JsonObject, string]>([
  [{ min: 3.3, max: 5, unit: 'V' }, '3.3–5 V'],
  [{ min: '5', max: 5 }, '5'],
  [{ min: 3, unit: 'V' }, '3 V'],
  [{ text: ' 1 kHz ', min: 3 }, '1 kHz'],
  [{ unit: 'V' }, ''],
])('the value %j reads %j', (value, text) => {
  // An `nc` pin is read without id or designator, which a `pin` isn't.
  const read = BoardPinout.fromJson(pinout({ sections: [onePin({ state: 'nc', value })] }), 12);
  expect(read.sections[0]?.pins[0]?.value).toBe(text);
});

test('the grid turns clockwise', () => {
  const [board] = BoardPinout.fromJson(pinout({ sections: [section('a', 2, 3)] }), 12).sections;
  const turned = (rotation: number) =>
    board
      ?.gridAt(rotation)
      .map((row) => row.map((pin) => pin.designator.slice(1)).join(''))
      .join(' ');
  // At 90 degrees the left column, read from the bottom, becomes the top row: 3, then 0.
  expect([0, 90, 180, 270].map(turned)).toEqual(['012 345', '30 41 52', '543 210', '25 14 03']);
});
