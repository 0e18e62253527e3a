/** A drawing of one colour: a path in a box, filled by the even-odd rule. */
export interface VectorPicture {
  readonly width: number;
  readonly height: number;
  readonly path: string;
}

/** The shop's mark, plain enough for the centre of a QR code. */
export const qrIcon: VectorPicture = {
  width: 100,
  height: 100,
  path: 'M26 0H74A26 26 0 0 1 100 26V74A26 26 0 0 1 74 100H26A26 26 0 0 1 0 74V26A26 26 0 0 1 26 0ZM38.6 87.7C44 86.7 48.8 84.7 53 82C57.1 79.2 60.4 75.7 62.6 71.3C65 66.9 66.1 61.6 66.1 55.3C66.1 52 65.9 48.3 65.2 44.5C64.6 40.9 63.8 37.4 62.6 34.1L50.4 38.2C51.3 40.9 52.2 44 53.1 47.4C54 50.8 54.4 53.8 54.4 56.5C54.4 60.5 53.5 63.8 51.8 66.2C50.3 68.7 47.8 70.7 44.8 72.1C41.7 73.5 38 74.7 33.9 75.6ZM55.7 12.3L47.7 20.4L55.7 28.3L63.8 20.4Z',
};
