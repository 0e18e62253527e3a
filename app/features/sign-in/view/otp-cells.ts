import { ChangeNotifier, type ValueNotifier } from '../../../base/change-notifier.ts';
import { latinDigits } from '../../../base/digits.ts';

export const otpLength = 6;

/** Stands in an empty cell: a phone's keyboard tells of a deletion only when there is something to delete. */
export const emptyCell = '\u200b';

/** The inputs, as the page shows them. */
export interface OtpInputs {
  /** What stands in a cell. With `select` the next digit takes its place. */
  write(cell: number, text: string, select: boolean): void;
  focus(cell: number): void;
}

/** Six cells that together hold one code, each a digit or nothing. */
export class OtpCells extends ChangeNotifier {
  private readonly _controller: ValueNotifier<string>;
  private readonly _inputs: OtpInputs;
  private readonly _onEdited: () => void;
  private readonly _readCode = () => this.readCode();
  private _slots: readonly string[] = Array(otpLength).fill('');
  private _publishing = false;

  /** `onEdited` is called for what the shopper does, and not for what the owner of the code writes. */
  constructor(controller: ValueNotifier<string>, inputs: OtpInputs, onEdited: () => void) {
    super();
    this._controller = controller;
    this._inputs = inputs;
    this._onEdited = onEdited;
    controller.addListener(this._readCode);
  }

  get slots(): readonly string[] {
    return this._slots;
  }

  /** Shows what the owner of the code has written. */
  readCode(): void {
    if (this._publishing) return;
    const code = digitsOf(this._controller.value);
    this._slots = this._slots.map((_, cell) => code[cell] ?? '');
    for (const cell of this._slots.keys()) this._write(cell);
    this.notifyListeners();
  }

  /** `text` now stands in a cell: typed, pasted, filled in by the phone, or deleted. */
  change(cell: number, text: string): void {
    const digits = digitsOf(text);
    if (text === '') this.delete(cell);
    else if (digits === '') this._write(cell, true);
    else this._fill(cell, digits);
  }

  /** In an empty cell it takes the digit before. */
  delete(cell: number): void {
    const isBefore = this._slots[cell] === '' && cell > 0;
    const emptied = isBefore ? cell - 1 : cell;
    this._slots = this._slots.with(emptied, '');
    this._write(cell, true);
    if (isBefore) {
      this._write(emptied);
      this._inputs.focus(emptied);
    }
    this._publish();
  }

  /** Makes the digit of a cell ready to be replaced. */
  select(cell: number): void {
    this._write(cell, true);
  }

  override dispose(): void {
    this._controller.removeListener(this._readCode);
    super.dispose();
  }

  private _fill(cell: number, digits: string): void {
    // A whole code begins at the beginning, wherever it was pasted.
    const first = digits.length >= otpLength ? 0 : cell;
    const taken = [...digits].slice(0, otpLength - first);
    this._slots = this._slots.toSpliced(first, taken.length, ...taken);
    for (const at of taken.keys()) this._write(first + at, first + at === cell);
    if (cell >= first + taken.length) this._write(cell);
    this._publish();
    const next = Math.min(first + taken.length, otpLength - 1);
    this._inputs.focus(next);
    if (next === cell) this._write(cell, true);
  }

  private _write(cell: number, select = false): void {
    this._inputs.write(cell, this._slots[cell] || emptyCell, select);
  }

  private _publish(): void {
    this._publishing = true;
    this._controller.value = this._slots.join('');
    this._publishing = false;
    this.notifyListeners();
    this._onEdited();
  }
}

function digitsOf(text: string): string {
  return latinDigits(text).replace(/[^0-9]/g, '');
}
