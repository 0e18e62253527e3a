/**
 * The phone's text sizes as a function: linear between the given points, and the last point's factor beyond them.
 * Without points every size stays as it is.
 */
export function textScaler(points: readonly (readonly [number, number])[]): (size: number) => number {
  return (size) => {
    let [fromSize, fromShown] = [0, 0];
    for (const [toSize, toShown] of points) {
      if (size <= toSize) {
        return fromShown + ((size - fromSize) * (toShown - fromShown)) / (toSize - fromSize);
      }
      [fromSize, fromShown] = [toSize, toShown];
    }
    return fromSize === 0 ? size : (size * fromShown) / fromSize;
  };
}
