import { writtenNumber } from '../../base/written-number.ts';

/** The number that a typed coordinate means. */
export const coordinateInput: (text: string) => number | undefined = writtenNumber;
