import { writtenNumber } from '../../base/written-number.ts';

/** Parses a typed coordinate, also one in Persian digits. */
export const coordinateInput: (text: string) => number | undefined = writtenNumber;
