/** The sign by which shoppers know their Google account. */
export function GoogleMark() {
  // Four stroked arcs, one for each colour, without a fill. Hidden from screen readers, because
  // the button that holds it has words of its own.
  return (
    <svg viewBox="0 0 48 48" width={22} height={22} fill="none" strokeWidth={8} aria-hidden="true">
      <path stroke="#ea4335" d="M8.99 16.02A17 17 0 0 1 36.63 12.62" />
      <path stroke="#fbbc05" d="M8.99 31.98A17 17 0 0 1 8.99 16.02" />
      <path stroke="#34a853" d="M36.02 36.02A17 17 0 0 1 8.99 31.98" />
      <path stroke="#4285f4" d="M24 24H45M41 24A17 17 0 0 1 36.02 36.02" />
    </svg>
  );
}
