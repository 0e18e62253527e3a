/** A thing as seen from above, in millimetres, drawn from its upper left corner. */
export interface Drawing {
  readonly width: number;
  readonly height: number;
  readonly svg: string;
  /** The other side, for what has one worth seeing. */
  readonly back?: Drawing;
}
