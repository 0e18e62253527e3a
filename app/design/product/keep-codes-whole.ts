/** More would take a name apart. */
const mostSteps = 6;

/**
 * Works around the ellipsis of a clamped text, which covers the letters at the end of the line. Of a code in a
 * Persian name those are the first ones: «ESP32» would read «SP32». Such a name is padded until the dots have a place
 * of their own.
 */
export function keepCodesWhole(name: HTMLElement): () => void {
  const fit = () => {
    let padding = 0;
    name.style.paddingLeft = '';
    const dots = Number.parseFloat(getComputedStyle(name).fontSize);
    for (let step = 0; step < mostSteps && name.scrollHeight > name.clientHeight + 1; step++) {
      const room = roomBehindCode(name) - padding;
      if (room >= dots) return;
      padding += dots - room;
      // Names of both directions begin at the right.
      name.style.paddingLeft = `${padding}px`;
    }
  };
  const sizes = new ResizeObserver(fit);
  sizes.observe(name.parentElement ?? name);
  return () => sizes.disconnect();
}

/** How much of the last line lies behind the words that are read against its direction. */
function roomBehindCode(name: HTMLElement): number {
  const isPersian = name.dir === 'rtl';
  const box = name.getBoundingClientRect();
  const lineHeight = box.height / Number(name.style.getPropertyValue('--lines'));
  const range = document.createRange();
  const words = [...name.childNodes].flatMap((part) => {
    range.selectNodeContents(part);
    // Latin words have an element of their own.
    const isCode = part instanceof Element === isPersian;
    return [...range.getClientRects()].map(({ left, right, top, bottom }) => ({
      isCode: isCode && right - left > 5, // more than a space
      left,
      right,
      height: box.bottom - (top + bottom) / 2,
    }));
  });
  const line = words.filter(({ height }) => height > 0 && height < lineHeight);
  const start = Math.min(...line.map(({ left }) => left));
  const end = Math.max(...line.map(({ right }) => right));
  const behind = line
    .filter(({ isCode }) => isCode)
    .map(({ left, right }) => (isPersian ? left - start : end - right));
  return start - box.left + Math.min(...behind);
}
