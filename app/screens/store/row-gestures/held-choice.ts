interface Point {
  readonly x: number;
  readonly y: number;
}

/** The choice of a finger that rests on a row and then slides onto one of the actions. */
export interface HeldChoice {
  readonly from: Point;
  /** A finger that has only rested has chosen nothing, even when an action lies under it. */
  readonly hasMoved: boolean;
  /** The place of the action under the finger. */
  readonly selected: number | undefined;
}

const slack = 12;

export function beginChoice(from: Point): HeldChoice {
  return { from, hasMoved: false, selected: undefined };
}

/** `hit` is the action under the finger, wherever that has gone. */
export function moveChoice(choice: HeldChoice, to: Point, hit: number | undefined): HeldChoice {
  const hasMoved = choice.hasMoved || Math.hypot(to.x - choice.from.x, to.y - choice.from.y) >= slack;
  const selected = hasMoved ? hit : undefined;
  return hasMoved === choice.hasMoved && selected === choice.selected
    ? choice
    : { ...choice, hasMoved, selected };
}

/** What a finger that is lifted over `hit` has chosen. */
export function endChoice({ hasMoved, selected }: HeldChoice, hit: number | undefined): number | undefined {
  return hasMoved && hit === selected ? hit : undefined;
}
