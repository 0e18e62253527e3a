/*
 * Draws flags as inline SVG from numbers alone, with no picture files. A currency code selects a
 * country, whose function returns the shapes; all stars come from one path builder, and many of
 * them are joined into a single path.
 */
import type { ReactNode } from 'react';

const width = 42;
const height = 28;
/**
 * In SVG y grows downwards, so a negative quarter turn points up.
 */
const up = -Math.PI / 2;

const countries: Readonly<Record<string, { readonly name: string; readonly flag: () => ReactNode }>> = {
  USD: { name: 'آمریکا', flag: stripesAndStars },
  CNY: { name: 'چین', flag: fiveStars },
};

/** The flag beside the rate of a foreign currency; nothing for a currency without one. */
export function CurrencyFlag({ code }: { code: string }) {
  // Without the check for an own key, a code such as `toString` would find an inherited function
  // and fail at `flag()`.
  const country = Object.hasOwn(countries, code) ? countries[code] : undefined;
  if (!country) return null;
  return (
    <svg
      role="img"
      aria-label={`پرچم ${country.name}`}
      width={width}
      height={height}
      style={{ borderRadius: 4 }}
    >
      {country.flag()}
    </svg>
  );
}

function fiveStars() {
  const unit = height / 20;
  const around = [
    [10, 2],
    [12, 4],
    [12, 7],
    [10, 9],
  ] as const;
  // Each small star turns its first point to the centre of the large one at (5, 5). A unit is 28 /
  // 20 = 1.4, so that centre lies at (7, 7).
  const small = around.map(([x, y]) => star(x * unit, y * unit, unit, Math.atan2(5 - y, 5 - x)));
  return (
    <>
      <rect width={width} height={height} fill="#de2910" />
      <path d={star(5 * unit, 5 * unit, 3 * unit, up) + small.join('')} fill="#ffde00" />
    </>
  );
}

function stripesAndStars() {
  const stripe = height / 13;
  const canton = { width: 0.4 * width, height: 7 * stripe };
  const stars: string[] = [];
  for (let row = 1; row <= 9; row++) {
    // Odd rows take columns 1 to 11 and even rows 2 to 10, in steps of two: five rows of six and
    // four of five make 50 stars.
    for (let column = row % 2 === 1 ? 1 : 2; column <= 11; column += 2) {
      stars.push(star((column * canton.width) / 12, (row * canton.height) / 10, 0.031 * height, up));
    }
  }
  return (
    <>
      <rect width={width} height={height} fill="#fff" />
      {[0, 2, 4, 6, 8, 10, 12].map((k) => (
        <rect key={k} y={k * stripe} width={width} height={stripe} fill="#b31942" />
      ))}
      <rect {...canton} fill="#0a3161" />
      <path d={stars.join('')} fill="#fff" />
    </>
  );
}

/** A five-pointed star as a path; `angle` is where its first point looks. */
function star(x: number, y: number, radius: number, angle: number): string {
  // Ten corners, 36 degrees apart, alternate between the tips and the notches.
  const corners = Array.from({ length: 10 }, (_, i) => {
    const distance = i % 2 === 0 ? radius : 0.382 * radius;
    const turn = angle + (i * Math.PI) / 5;
    return `${(x + distance * Math.cos(turn)).toFixed(2)} ${(y + distance * Math.sin(turn)).toFixed(2)}`;
  });
  // Each star opens with its own M and closes with Z, which is why callers can join paths without
  // a separator.
  return `M${corners.join('L')}Z`;
}
