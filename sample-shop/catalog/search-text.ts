import { latinDigits } from '../../app/base/digits.ts';

/** Words that say nothing about a product. */
const fillers = new Set(['و', 'در', 'به', 'از', 'با', 'برای', 'یک', 'هر', 'تا', 'the', 'for', 'with']);

/** Different words for one thing: each is found by the others. */
const sameWords: readonly (readonly string[])[] = [
  ['سنسور', 'حسگر', 'sensor'],
  ['ماژول', 'module', 'ماجول'],
  ['برد', 'بورد', 'board'],
  ['مقاومت', 'resistor'],
  ['خازن', 'capacitor'],
  ['دما', 'حرارت', 'temperature'],
  ['رطوبت', 'humidity'],
  ['موتور', 'motor'],
  ['نمایشگر', 'display', 'السیدی', 'lcd'],
  ['باتری', 'باطری', 'battery'],
  ['آردوینو', 'اردوینو', 'arduino'],
  ['رزبری', 'raspberry'],
  ['وایفای', 'wifi'],
  ['بلوتوث', 'bluetooth'],
  ['آیسی', 'ایسی', 'ic'],
];

/** Letters typed in another form; marks above and below letters fall away. */
const plainLetters: Readonly<Record<string, string>> = {
  ي: 'ی',
  ك: 'ک',
  أ: 'ا',
  إ: 'ا',
  آ: 'ا',
  ؤ: 'و',
  ۀ: 'ه',
};

const canonical = new Map(
  sameWords.flatMap((words) => words.map((word) => [foldLetters(word), foldLetters(words[0] ?? '')])),
);

function foldLetters(text: string): string {
  return latinDigits(text.toLowerCase())
    .replace(/[يكأإآؤۀ\u064b-\u065f\u0640]/g, (letter) => plainLetters[letter] ?? '')
    .replace(/([0-9])[/٫](?=[0-9])/g, '$1.');
}

/** A word without its plural and joining endings, and in the shop's own choice of word. */
function stem(word: string): string {
  const bare = word.length > 4 ? word.replace(/(?:های|ها)$/, '') : word;
  const joined = /^.{2,}[اوه]ی$/.test(bare) ? bare.slice(0, -1) : bare;
  return canonical.get(joined) ?? joined;
}

/** The shop's own word for one that was typed almost right ("ardiuno"), when there is such a word. */
export function mendWord(word: string): string | undefined {
  for (const [known, own] of canonical) if (nearMiss(known, word)) return own;
  return undefined;
}

/** One letter too many, too few, wrong, or two that changed places; the first letter must be right. */
export function nearMiss(known: string, typed: string): boolean {
  const difference = known.length - typed.length;
  if (typed.length < 4 || difference < -1 || difference > 1 || known[0] !== typed[0]) return false;
  let at = 0;
  while (at < known.length && known[at] === typed[at]) at++;
  if (difference === 1) return known.slice(at + 1) === typed.slice(at);
  if (difference === -1) return known.slice(at) === typed.slice(at + 1);
  if (known.slice(at + 1) === typed.slice(at + 1)) return true;
  return (
    known[at] === typed[at + 1] && known[at + 1] === typed[at] && known.slice(at + 2) === typed.slice(at + 2)
  );
}

const split = new Map<string, readonly string[]>();

/** `searchWords` for short texts that stand on thousands of products, each split once. */
export function commonWords(text: string): readonly string[] {
  let words = split.get(text);
  if (!words) {
    if (split.size > 20_000) split.clear();
    words = searchWords(text);
    split.set(text, words);
  }
  return words;
}

/** The words of a text as the search index knows them; parts of a compound stand both apart and joined. */
export function searchWords(text: string): string[] {
  const found: string[] = [];
  for (const piece of foldLetters(text).split(/[^\p{L}\p{N}.\u200c+-]+/u)) {
    if (!piece) continue;
    const parts = piece.split(/[\u200c+-]+/).flatMap((part) => part.replace(/^\.+|\.+$/g, '') || []);
    if (parts.length > 1) found.push(stem(parts.join('')));
    for (const part of parts) found.push(stem(part));
  }
  return found;
}

/** What a shopper asks for: every word once, fillers left out unless nothing else is there. */
export function queryWords(text: string): string[] {
  const words = foldLetters(text)
    .split(/[^\p{L}\p{N}.]+/u)
    .flatMap((word) => stem(word.replace(/^\.+|\.+$/g, '')) || []);
  const telling = words.filter((word) => !fillers.has(word));
  return [...new Set(telling.length > 0 ? telling : words)].slice(0, 12);
}

/** The same words with pieces of a code put together: "dht 22" as "dht22". */
export function joinedCodes(words: readonly string[]): string[][] {
  const joined: string[][] = [];
  for (let count = 2; count <= 3; count++) {
    for (let from = 0; from + count <= words.length; from++) {
      const code = words.slice(from, from + count).join('');
      if (/^[a-z0-9.]+$/.test(code))
        joined.push([...words.slice(0, from), code, ...words.slice(from + count)]);
    }
  }
  return joined;
}

/** What was typed, word by word, each joined to the next: finds "100 نانو" where both stand together. */
export function neighbours(text: string): string[] {
  const words = text.split(/\s+/).flatMap((word) => compact(word) || []);
  return words.length < 2 ? words : words.slice(1).map((word, place) => `${words[place]}${word}`);
}

/** A text without anything between its letters: finds "wroom32" in "ESP32-WROOM-32". */
export function compact(text: string): string {
  return foldLetters(text).replace(/[^\p{L}\p{N}.]+/gu, '');
}
