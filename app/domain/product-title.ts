const placeholderTitle = /^[\p{Dash}\p{White_Space}\p{Cf}]*$/u;
const packageSuffix = /(?:^|[\s،,؛;([–—-])(?:پ[کك][یي]ج|package)[\s\u200c:：-]+[^،,؛;]+$/i;
const danglingMarks = /[\s،,؛;–—-]+$/;
const modelCode = /(?:^|\s)([A-Za-z][A-Za-z0-9._+/-]*[0-9][A-Za-z0-9._+/-]*)$/;
const modelWord = /(?:^|\s)مدل\s*[:：]?\s*$/;

/** False for titles that only hold a place: dashes, spaces and unseen characters. */
export function hasPublicTitle(text: string): boolean {
  return !placeholderTitle.test(text);
}

/** The Latin model code that a product name ends in, before any "package: …" clause; else the empty text. */
export function modelCodeOf(name: string): string {
  let text = name.trim();
  const clause = packageSuffix.exec(text);
  if (clause) text = text.slice(0, clause.index).replace(danglingMarks, '');
  return modelCode.exec(text)?.[1] ?? '';
}

/** The name without the model label at its end, which cards show on a line of its own. */
export function captionWithout(modelLabel: string, name: string): string {
  const text = name.trim();
  const label = modelLabel.trim();
  if (label === '' || !text.endsWith(` ${label}`)) return text;
  const caption = text.slice(0, -label.length).trimEnd().replace(modelWord, '').trimEnd();
  return caption === '' ? text : caption;
}
