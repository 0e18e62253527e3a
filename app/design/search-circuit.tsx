/*
 * Draws six traces, three on each side, around a lens with a chip in it. Their points and phases
 * are worked out once, when the module loads; rendering turns them into a length, a resting place
 * and a delay, handed to the stylesheet as custom properties. A trace's phase shifts both its
 * delay and its resting place, so the signals are spread out whether they move or not.
 */
import type { CSSProperties } from 'react';
import styles from './search-circuit.module.css';

type Point = readonly [x: number, y: number];

/** How long a signal takes along its trace, in milliseconds. */
const period = 2100;
/** Where in the period the signals stand when nothing may move. */
const restingAt = 0.45;

const traces = [-1, 1].flatMap((side) =>
  [-1, 0, 1].map((row) => {
    // Listed from the outer pad inwards, so distances along a trace count from the pad. The upper
    // left one runs (-113,-36), (-86,-36), (-68,-18), (-39,-18); in the middle row every y is 0
    // and the line is straight.
    const points: readonly Point[] = [
      row === 0 ? [side * 132, 0] : [side * 113, row * 36],
      [side * 86, row * 36],
      [side * 68, row * 18],
      [side * 39, row * 18],
    ];
    // Upper left: -0.24 + 0.42 = 0.18, hence a delay of -378 ms and a rest at 0.45 + 0.18 = 0.63
    // of the length.
    return { points, isMiddle: row === 0, phase: fraction(row * 0.24 + (side < 0 ? 0.42 : 0)) };
  }),
);

/** A magnifier over a chip, with signals that run to it along the board. */
export function SearchCircuit() {
  return (
    <svg className={styles.circuit} viewBox="-139 -68 278 136" aria-hidden="true">
      {[41, 51, 61].map((radius) => (
        <circle key={radius} r={radius} className={styles.halo} />
      ))}
      {traces.map(({ points, isMiddle, phase }) => {
        const [[x, y] = [0, 0]] = points;
        const length = lengthOf(points);
        const line = { points: points.join(' ') };
        return (
          <g
            key={`${x} ${y}`}
            className={isMiddle ? styles.middle : undefined}
            style={
              {
                '--length': `${length}px`,
                '--resting': `${length * fraction(restingAt + phase)}px`,
                '--delay': `${-phase * period}ms`,
              } as CSSProperties
            }
          >
            <polyline {...line} className={styles.trace} />
            <circle cx={x} cy={y} r={3.2} className={styles.pad} />
            <polyline {...line} className={styles.signal} />
            <polyline {...line} className={styles.head} />
          </g>
        );
      })}
      <circle cx={-4} cy={-4} r={31} className={styles.lens} />
      <line x1={18} y1={18} x2={34} y2={34} className={styles.handle} />
      <g transform="translate(-4 -4)">
        <rect x={-11.5} y={-11.5} width={23} height={23} rx={5} className={styles.chip} />
        {[0, 90, 180, 270].map((turn) => (
          <path key={turn} d="M-7 12v4M0 12v4M7 12v4" transform={`rotate(${turn})`} className={styles.pins} />
        ))}
        <circle cx={-4} cy={-4} r={2.1} className={styles.mark} />
      </g>
    </svg>
  );
}

/**
 * Rounds down instead of using `% 1`, so that negative values land in 0 to 1 too: -0.24 gives
 * 0.76.
 */
function fraction(value: number): number {
  return value - Math.floor(value);
}

/**
 * The first point has none before it and is measured from itself, which adds 0.
 */
function lengthOf(points: readonly Point[]): number {
  return points.reduce((length, [x, y], index) => {
    const [fromX, fromY] = points[index - 1] ?? [x, y];
    return length + Math.hypot(x - fromX, y - fromY);
  }, 0);
}
