const latin = 'A-Za-zµÀ-ɏͰ-Ͽ\\u2126';
/** With its digits and signs. */
const persian = '\\u0600-\\u06ff\\ufb50-\\ufdff\\ufe70-\\ufefc';
/** All but what ends Latin words: besides Persian letters, the dot between joined pieces. */
const other = `[^()${persian}«»·]`;
const brackets = `\\(${other}*\\)`;
const start = `(?<![0-9])(?=[#°0-9${latin}])(?=[^\\s${persian}«»·]*[${latin}])`;
/** «C++», «USB 2.0 (Type-C)»: with the Latin numbers and the brackets that belong to them. */
const latinWords = `${start}.\\+*(?:(?:${other}|${brackets})*(?:[%°0-9${latin}]\\+*|${brackets}))?`;
/** «180 mA». */
const measure = `(?<![.,0-9${latin}${persian}])[0-9][.,0-9]*\\s${latinWords}`;
/** «-40», «-40 °C». */
const signedNumber = `(?<![0-9${latin}${persian}])[-+−±](?:${latinWords}|[0-9۰-۹][0-9۰-۹.,٫٬]*(?:\\s${latinWords})?)`;
const leftToRight = new RegExp(`(${latinWords}|${measure}|${signedNumber})`);

/** Cuts a Persian text so that what is read from left to right in it stands at the odd places. */
export function sentenceParts(text: string): readonly string[] {
  return text.split(leftToRight);
}
