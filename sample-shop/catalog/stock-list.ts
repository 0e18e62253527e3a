/*
 * Builds a list of articles of a requested length, mixing entries written by hand with generated
 * series. The hand-written ones come first, by falling fame. Behind them the series are
 * interleaved by share, so a shorter list still holds something of many series. Above a size limit
 * the series also bring bulk packs made from their own small parts.
 */
import { type Article, fa } from './articles/article.ts';
import { boards } from './articles/boards.ts';
import { amplifiers, driversAndMemories, logic, microcontrollers, regulators } from './articles/chips.ts';
import { connectors, mechanics, supplies, switchesAndRelays, wires } from './articles/hardware.ts';
import { modules } from './articles/modules.ts';
import {
  ceramicCapacitors,
  circuitProtection,
  electrolyticCapacitors,
  inductorsAndCrystals,
  potentiometers,
  resistorFamily,
  smdResistors,
  throughHoleResistors,
} from './articles/passives.ts';
import { readArticles } from './articles/read-articles.ts';
import { diodes, leds, mosfets, transistors } from './articles/semiconductors.ts';
import { sensors } from './articles/sensors.ts';
import { workshop } from './articles/workshop.ts';

/** How large a part of the shelves each series takes. */
const series: readonly (readonly [make: (large: boolean) => Article[], share: number])[] = [
  [throughHoleResistors, 6],
  [smdResistors, 5],
  [potentiometers, 3],
  [ceramicCapacitors, 6],
  [electrolyticCapacitors, 5],
  [inductorsAndCrystals, 5],
  [circuitProtection, 4],
  [diodes, 6],
  [transistors, 6],
  [mosfets, 5],
  [leds, 5],
  [microcontrollers, 6],
  [amplifiers, 5],
  [regulators, 5],
  [logic, 7],
  [driversAndMemories, 6],
  [connectors, 9],
  [wires, 5],
  [switchesAndRelays, 6],
  [supplies, 5],
  [mechanics, 6],
];

/** The wanted number of articles: what is written by hand first, then the best-selling of every series. */
export function stockList(count: number): Article[] {
  const written = [...[boards, modules, sensors, workshop].flatMap(readArticles), resistorFamily()].sort(
    (a, b) => b.fame - a.fame,
  );
  // Exactly 4000 still counts as small; from 4001 on, the series are asked for their large form
  // and packs are added.
  const large = count > 4000;
  const turns = series.flatMap(([make, share]) => {
    const articles = make(large);
    // Packs are added before sorting, so they compete by fame with single articles for a place in
    // their series.
    return [...articles, ...(large ? articles.flatMap(wholesale) : [])]
      .sort((a, b) => b.fame - a.fame)
      .map((article, place) => ({ article, turn: place / share }));
  });
  // Place 12 of a series with share 6 and place 10 of one with share 5 both have turn 2. The sort
  // is stable, so such ties keep the order of the series table.
  turns.sort((a, b) => a.turn - b.turn);
  return [...written, ...turns.map(({ article }) => article)].slice(0, count);
}

/** Small parts are sold by the hundred as well. */
function wholesale(article: Article): Article[] {
  // The empty list vanishes in the caller's flatMap.
  if (article.models || article.price > 60_000 || article.category === 'smd-resistors') return [];
  const pack = /، بستهٔ (۵|۱۰) تایی$/.exec(article.name);
  const pieces = pack?.[1] === '۱۰' ? 10 : pack ? 5 : 1;
  // The price goes down to one piece, then up with a fifth off, rounded to thousands: a pack of 10
  // at 20,000 gives 160,000 for 100 pieces.
  return [100, 500].map((count) => ({
    ...article,
    name: `${pack ? article.name.slice(0, pack.index) : article.name}، بستهٔ ${fa(count)} تایی`,
    part: `${article.part}-${count}PCS`,
    price: Math.round((article.price * count * 0.8) / pieces / 1000) * 1000,
    fame: Math.max(0, article.fame - 40),
  }));
}
