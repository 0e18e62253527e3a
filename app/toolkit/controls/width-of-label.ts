/**
 * How wide a short label will be, in sizes of its font and rather a little more than it takes. So a button fits
 * it into its room by style alone, and a list of tiles never measures its texts.
 */
export function widthOfLabel(label: string): number {
  let width = 0;
  for (const letter of label.replaceAll('\u200c', '')) {
    width += /[ ٬]/.test(letter) ? 0.28 : /[0-9A-Z۰-۹مشهسلک]/.test(letter) ? 0.65 : 0.48;
  }
  return Number(width.toFixed(2));
}
