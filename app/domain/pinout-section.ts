import { FormatError } from '../base/errors.ts';
import { intValue, isInteger, isJsonObject, type JsonObject, objectList, textForm } from '../base/json.ts';

/** A text in both languages of the diagram; empty where the shop gives none. */
export interface PinoutText {
  readonly fa: string;
  readonly en: string;
}

/** A pin, one that is not connected, one that does not apply, or a place without any. */
export type BoardPinState = 'pin' | 'nc' | 'na' | 'missing';

export interface BoardPin {
  readonly row: number;
  readonly column: number;
  readonly position: string;
  readonly id: string;
  readonly designator: string;
  readonly colorHex: string;
  readonly icon: string;
  readonly description: PinoutText;
  readonly note: PinoutText;
  readonly severity: string;
  /** A measured value or range with its unit. */
  readonly value: string;
  readonly aliases: readonly string[];
  readonly functions: readonly PinoutText[];
  readonly state: BoardPinState;
}

const states: readonly unknown[] = ['pin', 'nc', 'na', 'missing'] satisfies BoardPinState[];
const turns = [0, 90, 180, 270];
const longestSide = 64;
const mostPins = 512;

/** One grid of pins, with a pin or its absence at every place. */
export class PinoutSection {
  readonly id: string;
  /** Empty for a section outside any group. */
  readonly groupId: string;
  readonly name: PinoutText;
  readonly function: PinoutText;
  readonly rows: number;
  readonly columns: number;
  readonly rotation: number;
  /** In stored order. */
  readonly pins: readonly BoardPin[];

  constructor(json: JsonObject) {
    this.id = trimmedText(json.id);
    this.groupId = trimmedText(json.group_id);
    this.name = pinoutText(json.name);
    this.function = pinoutText(json.function);
    this.rows = intValue(json.rows);
    this.columns = intValue(json.columns);
    this.rotation = intValue(json.rotation);
    this.pins = objectList(json.pins).map(readPin);

    const isSide = (length: number) => length >= 1 && length <= longestSide;
    const fits = this.pins.length === this.rows * this.columns && this.pins.length <= mostPins;
    if (!this.id || !isSide(this.rows) || !isSide(this.columns) || !fits || !turns.includes(this.rotation)) {
      throw new FormatError('Invalid pinout section');
    }
    const places = new Set<number>();
    for (const { row, column } of this.pins) {
      const inside = row >= 0 && row < this.rows && column >= 0 && column < this.columns;
      if (inside) places.add(row * this.columns + column);
    }
    // As many pins as places: each place is taken once only if none is left over.
    if (places.size !== this.pins.length) throw new FormatError('Invalid pinout coordinate');
  }

  /** The pins in displayed rows, the grid turned clockwise by 0, 90, 180 or 270 degrees. */
  gridAt(rotation: number): BoardPin[][] {
    const { rows, columns } = this;
    const lies = rotation === 90 || rotation === 270;
    const grid = Array.from(
      { length: lies ? columns : rows },
      () => new Array<BoardPin>(lies ? rows : columns),
    );
    for (const pin of this.pins) {
      const { row, column } = pin;
      const [outer, inner] =
        rotation === 90
          ? [column, rows - 1 - row]
          : rotation === 180
            ? [rows - 1 - row, columns - 1 - column]
            : rotation === 270
              ? [columns - 1 - column, row]
              : [row, column];
      const line = grid[outer];
      if (line) line[inner] = pin;
    }
    return grid;
  }
}

export function pinoutText(value: unknown): PinoutText {
  return isJsonObject(value) ? { fa: trimmedText(value.fa), en: trimmedText(value.en) } : { fa: '', en: '' };
}

/** The trimmed text; empty for anything that is no text. */
export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

function readPin(json: JsonObject): BoardPin {
  const state = json.state;
  if (!isPinState(state)) throw new FormatError('Invalid pin state');
  const id = trimmedText(json.id);
  const designator = trimmedText(json.designator);
  if (state === 'pin' && (!id || !designator)) throw new FormatError('Invalid pin designator');
  return {
    row: isInteger(json.row) ? json.row : -1,
    column: isInteger(json.column) ? json.column : -1,
    position: textForm(json.position).trim(),
    id,
    designator,
    colorHex: trimmedText(json.color_hex),
    icon: trimmedText(json.icon),
    description: pinoutText(json.description),
    note: pinoutText(json.note),
    severity: trimmedText(json.severity),
    value: isJsonObject(json.value) ? valueText(json.value) : '',
    aliases: Array.isArray(json.aliases) ? json.aliases.filter((alias) => typeof alias === 'string') : [],
    functions: objectList(json.functions).map(pinoutText),
    state,
  };
}

function isPinState(value: unknown): value is BoardPinState {
  return states.includes(value);
}

function valueText(json: JsonObject): string {
  const text = trimmedText(json.text);
  if (text) return text;
  const min = textForm(json.min);
  const max = textForm(json.max);
  const range = min !== '' && min !== max ? (max === '' ? min : `${min}–${max}`) : max;
  return range === '' ? '' : `${range} ${trimmedText(json.unit)}`.trim();
}
