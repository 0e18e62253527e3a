/*
 * Builds the articles for resistors, potentiometers, capacitors, inductors, crystals and
 * protection parts by crossing short lists of values with lists of kinds. A value's index in its
 * list becomes `place`, which `plain` turns into fame, so the order of the lists is data: moving a
 * value changes its rank. Resistances in ohms and capacitances in picofarads pass through `ohms`
 * or `farads` for titles and part numbers, and through `chipCode` for the marking on the body. No
 * state is kept between calls, and the semiconductor lists share `plain`.
 */
import { type Article, fa, type Spec } from './article.ts';

/**
 * Ordered by rank, not by size: `decades` keeps this order, so 10 and 22 get lower places than 15
 * and 68.
 */
const e6 = [10, 22, 47, 33, 15, 68];
/**
 * The coarse values lead so that they take the first places. The 18 added here repeat none of
 * them; a repeat would give two articles the same part number.
 */
const e24 = [...e6, 12, 18, 27, 39, 56, 82, 11, 13, 16, 20, 24, 30, 36, 43, 51, 62, 75, 91];
/**
 * Splits one decade into 96 equal ratios: step 0 gives 100, step 1 gives 102, step 95 gives 976.
 * Step 96 would be 1000, which is the next decade's 100.
 */
const e96 = Array.from({ length: 96 }, (_, step) => Math.round(100 * 10 ** (step / 96)));

/** A resistance in ohms as shoppers say it and as it stands on a reel: «۴٫۷ کیلواهم», "4.7K". */
function ohms(value: number): { said: string; code: string } {
  // The unit is chosen before rounding, and a boundary belongs to the larger unit: 1000 is 1K, 999
  // is 999R.
  const [scale, unit, letter] =
    value >= 1e6
      ? ([1e6, 'مگااهم', 'M'] as const)
      : value >= 1e3
        ? ([1e3, 'کیلواهم', 'K'] as const)
        : ([1, 'اهم', 'R'] as const);
  // Three significant digits cut off floating-point residue, which would otherwise show up in part
  // numbers; `Number` then drops trailing zeros, so 4700 goes from "4.70" to 4.7.
  const number = Number((value / scale).toPrecision(3));
  return { said: `${fa(number)} ${unit}`, code: `${number}${letter}` };
}

/** The three or four digits on a chip: 103 is ten with three zeros, 4R7 is 4.7. */
function chipCode(value: number, digits: 3 | 4): string {
  // The last digit of a code counts zeros, which leaves two significant digits out of three, or
  // three out of four.
  const telling = digits - 1;
  // Values with too few whole digits get an R for the decimal point. With three digits the limit
  // is 10, so 1 becomes 1R0; with four it is 100, so 10 becomes 10R0.
  if (value < 10 ** (telling - 1)) return Number(value.toPrecision(telling)).toFixed(1).replace('.', 'R');
  // The tiny addition keeps a logarithm that lands just under a whole number from being floored a
  // decade too low. For 10000 and three digits this gives 4 - 1 = 3 zeros and leaves 10, hence
  // 103; a floor of 3 would give 1002.
  const zeros = Math.floor(Math.log10(value) + 1e-9) - (telling - 1);
  return `${Math.round(value / 10 ** zeros)}${zeros}`;
}

/** Common values first: the decades around a kilo-ohm, and in each the coarse series before the fine one. */
function decades(series: readonly number[], unit: number, first: number, last: number): number[] {
  const found: number[] = [];
  // Exponents are sorted by distance from 3, and the stable sort leaves ties ascending: 0 to 5
  // becomes 3, 2, 4, 1, 5, 0.
  const order = Array.from({ length: last - first + 1 }, (_, step) => first + step).sort(
    (a, b) => Math.abs(a - 3) - Math.abs(b - 3),
  );
  // One value runs through its decades before the next begins. `unit` must bring the entries to
  // between 1 and 10, so it is 10 for two-digit series and 100 for `e96`. With `e24` and decades 0
  // to 5 the list opens 1000, 100, 10000, 10, 100000, 1, then 2200.
  for (const value of series) for (const decade of order) found.push((value / unit) * 10 ** decade);
  return found;
}

export function throughHoleResistors(): Article[] {
  const kinds = [
    ['۰٫۲۵ وات', 'CR25', 9, 'resistor', 'کربنی، ۵ درصد'],
    ['۰٫۵ وات', 'CR50', 14, 'resistor', 'کربنی، ۵ درصد'],
    ['۱ وات', 'MO1', 22, 'resistor', 'اکسید فلز، ۵ درصد'],
    ['۰٫۱۲۵ وات', 'CR12', 8, 'resistor', 'کربنی، ۵ درصد'],
    ['۲ وات', 'MO2', 32, 'resistor', 'اکسید فلز، ۵ درصد'],
    ['۵ وات آجری', 'SQP5', 14, 'brick white', 'سیمی، ۵ درصد'],
    ['۱۰ وات آجری', 'SQP10', 22, 'brick white', 'سیمی، ۵ درصد'],
  ] as const;
  // Places restart for each kind, so 1K has fame 62 in all of them. Kinds with the brick word in
  // their power text stop at 9.1K, the others at 910K; rewording that text would change the range.
  const coarse = kinds.flatMap(([power, series, price, look, make]) =>
    decades(e24, 10, 0, power.includes('آجری') ? 3 : 5).map((value, place) => {
      const { said, code } = ohms(value);
      const pack = look === 'resistor' ? '، بستهٔ ۱۰ تایی' : '';
      return plain(
        'through-hole-resistors',
        `مقاومت ${said} ${power}${pack}`,
        `${series}-${code}`,
        price * 1000,
        place,
        {
          look: look === 'resistor' ? `resistor ${code}` : `${look} label=${code}J`,
          specs: [
            ['مقاومت', said],
            ['توان', power.replace(' آجری', '')],
            ['نوع', make],
          ],
          aliases: [code],
        },
      );
    }),
  );
  // The extra 60 places put all 480 of these at the lowest fame, since 62 - 60 * 1.6 is already
  // negative. The `MF25` prefix keeps 10K here apart from 10K in the coarse kinds.
  const fine = decades(e96, 100, 1, 5).map((value, place) => {
    const { said, code } = ohms(value);
    return plain(
      'through-hole-resistors',
      `مقاومت متال‌فیلم ${said} ۰٫۲۵ وات، بستهٔ ۱۰ تایی`,
      `MF25-${code}`,
      15_000,
      place + 60,
      {
        look: `resistor ${code} blue`,
        specs: [
          ['مقاومت', said],
          ['توان', '۰٫۲۵ وات'],
          ['دقت', '۱ درصد'],
        ],
        aliases: [code],
      },
    );
  });
  return [...coarse, ...fine];
}

/** One resistor in 49 values: a family with more models than fit on two pages. */
export function resistorFamily(): Article {
  // 36 values come from the six decades and 13 are written out. None of the latter is in `e6`
  // between decades 0 and 5, so no option appears twice.
  const values = [
    ...decades(e6, 10, 0, 5),
    ...[1e6, 2.2e6, 4.7e6, 3.3e6, 1.2e3, 1.8e3, 2.7e3, 3.9e3, 5.6e3, 8.2e3, 12e3, 18e3, 10e6],
  ];
  // `fame` has to follow the spread to replace the 62 that `plain` gives at place 0. The models
  // need the numeric sort because `decades` returns values by rank, not by size.
  return {
    ...plain('through-hole-resistors', 'مقاومت ۰٫۲۵ وات، بستهٔ ۱۰۰ تایی', 'CR25-100PCS', 58_000, 0, {
      look: 'resistor 10K',
      specs: [
        ['توان', '۰٫۲۵ وات'],
        ['دقت', '۵ درصد'],
        ['تعداد', '۱۰۰ عدد'],
      ],
      aliases: ['مقاومت', 'resistor'],
    }),
    fame: 91,
    choice: 'مقدار',
    models: values
      .sort((a, b) => a - b)
      .map((value) => ({ option: ohms(value).said, price: 58_000, look: `resistor ${ohms(value).code}` })),
  };
}

/** Sizes and reels that only a large shop keeps come with `large`. */
export function smdResistors(large: boolean): Article[] {
  const found: Article[] = [];
  // The 50-piece pack must stay first, because a small shop gets only `slice(0, 1)`. The last
  // column multiplies the price and also pushes the article down the ranking.
  const packs = [
    ['بستهٔ ۵۰ تایی', '', 1],
    ['رول ۵۰۰۰ تایی', '-REEL', 16],
    ['بستهٔ ۵۰۰ تایی', '-500', 6],
  ] as const;
  for (const [pack, ending, factor] of large ? packs : packs.slice(0, 1)) {
    // Each pack and size yields 120 + 480 articles, so a small shop gets 1,200 and a large one
    // 10,800.
    for (const size of large ? ['0805', '0603', '1206', '0402', '2512', '0201'] : ['0805', '0603']) {
      // Appends one article to `found`. The letter sets both base price and marking: a 10K chip
      // reads 103 with J and 1002 with F. A J reel costs 9 * 1000 * 16 = 144,000 and ranks 32
      // places lower.
      const row = (value: number, place: number, letter: string, share: string) => {
        const { said, code } = ohms(value);
        found.push(
          plain(
            'smd-resistors',
            `مقاومت SMD ${said} ${fa(size)}، ${pack}`,
            `R${size}-${code}-${letter}${ending}`,
            (letter === 'F' ? 12 : 9) * 1000 * factor,
            place + factor * 2,
            {
              look: `chipr ${chipCode(value, letter === 'F' ? 4 : 3)} size=${size}`,
              specs: [
                ['مقاومت', said],
                ['اندازه', fa(size)],
                ['دقت', share],
              ],
              aliases: [code],
            },
          ),
        );
      };
      decades(e24, 10, 1, 5).forEach((value, place) => void row(value, place, 'J', '۵ درصد'));
      // With 40 places added, plus at least 2 for the pack, every F article has fame 1. The letter
      // in the part number separates values found in both series, such as 10K.
      decades(e96, 100, 1, 5).forEach((value, place) => void row(value, place + 40, 'F', '۱ درصد'));
    }
  }
  return found;
}

/**
 * Values are written out by rank, as steps like 500 and 50e3 are not in `e24`. The body shows the
 * three-digit code, 103, while the part number says 10K.
 */
export function potentiometers(): Article[] {
  const kinds = [
    ['ولوم خطی', 'WH148', 14, 'pot silver', 'تک‌دور، شفت ۶ میلی‌متر'],
    ['مولتی‌ترن', '3296W', 12, 'pot blue', '۲۵ دور'],
    ['پتانسیومتر خوابیده', 'RM065', 4, 'pot orange', 'تک‌دور'],
    ['ولوم کشویی', 'SLIDE-60', 28, 'pot black', 'کورس ۶۰ میلی‌متر'],
  ] as const;
  return kinds.flatMap(([name, series, price, look, make]) =>
    [10e3, 1e3, 100e3, 50e3, 5e3, 500e3, 1e6, 500, 20e3, 2e3, 100, 200e3].map((value, place) => {
      const { said, code } = ohms(value);
      return plain('potentiometers', `${name} ${said}`, `${series}-${code}`, price * 1000, place, {
        look: `${look} label=${chipCode(value, 3)}`,
        specs: [
          ['مقاومت', said],
          ['نوع', make],
        ],
        aliases: [code, 'پتانسیومتر', 'ولوم'],
      });
    }),
  );
}

/** A capacitance in picofarads: «۱۰۰ نانوفاراد», "100nF". */
function farads(value: number): { said: string; code: string } {
  // Works like `ohms` with picofarads as the base: 4.7e5 is still below 1e6, so it reads 470nF and
  // not 0.47uF.
  const [scale, unit, letter] =
    value >= 1e6
      ? ([1e6, 'میکروفاراد', 'uF'] as const)
      : value >= 1e3
        ? ([1e3, 'نانوفاراد', 'nF'] as const)
        : ([1, 'پیکوفاراد', 'pF'] as const);
  const number = Number((value / scale).toPrecision(3));
  return { said: `${fa(number)} ${unit}`, code: `${number}${letter}` };
}

export function ceramicCapacitors(): Article[] {
  const values = [
    1e5, 1e4, 22, 1e3, 1e6, 1e7, 100, 4.7e5, 2.2e5, 33, 47, 10, 220, 470, 2200, 4700, 2.2e4, 4.7e4, 2.2e6,
    4.7e6, 15, 18, 27, 68, 150, 330, 680, 1500, 3300, 6800, 1.5e4, 3.3e4, 6.8e4, 1.5e5, 3.3e5, 2.2e7,
  ];
  // `volts` also lowers the rank: 50 V costs 2 places, while 1000 V costs 40 and leaves that whole
  // row at fame 1. An empty `size` drops the size from both title and specs.
  const row = (name: string, series: string, price: number, look: string, volts: number, size: string) =>
    values.map((value, place) => {
      const { said, code } = farads(value);
      // Looks starting with `chipc` carry a size and no label; the others show the code. Both
      // forms are aliases, so 100nF is also listed under 104.
      return plain(
        'ceramic-capacitors',
        `${name} ${said} ${fa(volts)} ولت${size && ` ${fa(size)}`}، بستهٔ ۱۰ تایی`,
        `${series}-${code}-${volts}V`,
        price * 1000,
        place + volts / 25,
        {
          look: look.startsWith('chipc') ? `${look} size=${size}` : `${look} label=${chipCode(value, 3)}`,
          specs: [
            ['ظرفیت', said],
            ['ولتاژ', `${fa(volts)} ولت`],
            ...(size ? ([['اندازه', fa(size)]] as const) : []),
          ],
          aliases: [code, chipCode(value, 3)],
        },
      );
    });
  return [
    ...row('خازن عدسی', 'CC', 8, 'disc amber', 50, ''),
    ...row('خازن SMD', 'C0805', 14, 'chipc', 50, '0805'),
    ...row('خازن SMD', 'C0603', 14, 'chipc', 50, '0603'),
    ...row('خازن مولتی‌لایر', 'MLCC', 15, 'disc yellow', 50, ''),
    ...row('خازن پلی‌استر', 'CL21', 35, 'film red', 400, ''),
    ...row('خازن SMD', 'C1206', 24, 'chipc', 50, '1206'),
    ...row('خازن SMD', 'C0402', 12, 'chipc', 16, '0402'),
    ...row('خازن MKP', 'CBB22', 48, 'film yellow', 630, ''),
    ...row('خازن عدسی فشار قوی', 'CT81', 32, 'disc blue', 1000, ''),
  ];
}

export function electrolyticCapacitors(): Article[] {
  const values = [100, 10, 470, 1000, 220, 47, 1, 2200, 22, 4.7, 33, 330, 4700, 2.2, 3300, 10_000];
  // Places restart for each voltage, so the order of voltages has no effect on fame. The voltage
  // itself does: 25 V adds 1.25 places, 400 V adds 20.
  return [25, 16, 50, 35, 63, 10, 100, 400].flatMap((volts) =>
    values.map((value, place) => {
      // One number drives both can size and price. It grows with the cube root of capacitance
      // times voltage and stops at 35, which 10,000 µF at 100 V would exceed.
      const bulk = Math.min(35, 5 + Math.cbrt(value * volts) / 3);
      // Diameter by height: 100 µF at 25 V has a bulk of about 9.52, giving 9x17 and a price of
      // 12,000. At the cap it is 29x56 and 148,000.
      const size = `${Math.round(bulk * 0.8 + 1)}x${Math.round(bulk * 1.5 + 3)}`;
      return plain(
        'electrolytic-capacitors',
        `خازن الکترولیتی ${fa(value)} میکروفاراد ${fa(volts)} ولت`,
        `EC-${value}uF-${volts}V`,
        Math.round(bulk * bulk * 0.12 + 1) * 1000,
        place + volts / 20,
        {
          look: `ecap ${size} label=${value}uF volts=${volts}V ${volts > 60 ? 'brown' : volts === 35 ? 'green' : 'black'}`,
          specs: [
            ['ظرفیت', `${fa(value)} میکروفاراد`],
            ['ولتاژ', `${fa(volts)} ولت`],
            ['دما', '۱۰۵ درجه'],
          ],
          aliases: [`${value}uf`, 'خازن شیمیایی'],
        },
      );
    }),
  );
}

export function inductorsAndCrystals(): Article[] {
  // The kinds sit inside the loop over values, so all four inductors of one value share its place
  // and fame.
  const inductors = [100, 10, 22, 47, 33, 220, 4.7, 68, 330, 470, 1000, 2.2, 1, 150, 15, 6.8].flatMap(
    (value, place) =>
      (
        [
          ['سلف محوری', 'AL0510', 5, `inductor green label=${value}`],
          ['سلف SMD شیلددار', 'CDRH104', 18, `coilbox label=${value}`],
          ['سلف SMD', 'CD54', 9, `coilbox label=${value} open=yes`],
          ['سلف تروئیدی', 'TOR-5A', 28, 'toroid 22'],
        ] as const
      ).map(([name, series, price, look]) =>
        plain('inductors', `${name} ${fa(value)} میکروهانری`, `${series}-${value}uH`, price * 1000, place, {
          look,
          specs: [['اندوکتانس', `${fa(value)} میکروهانری`]],
          aliases: [`${value}uh`],
        }),
      ),
  );
  // Kept as text so that part numbers and looks retain their zeros: HC49S-16.000, while the title
  // goes through `Number` and uses 16.
  const crystals = [
    '16.000',
    '8.000',
    '32.768',
    '12.000',
    '25.000',
    '11.0592',
    '4.000',
    '20.000',
    '24.000',
    '27.000',
    '10.000',
    '26.000',
    '6.000',
    '14.7456',
    '18.432',
    '40.000',
  ].flatMap((value, place) =>
    (
      [
        ['کریستال', 'HC49S', 8, 'crystal'],
        ['کریستال SMD', 'X3225', 14, 'crystal smd'],
        ['اسیلاتور', 'OSC-DIP14', 65, 'crystal square'],
      ] as const
    ).map(([name, series, price, look]) => {
      // The unit hangs on this exact text; written as 32.7680, the entry would be titled in
      // megahertz.
      const unit = value === '32.768' ? 'کیلوهرتز' : 'مگاهرتز';
      return plain(
        'crystals',
        `${name} ${fa(Number(value))} ${unit}`,
        `${series}-${value}`,
        price * 1000,
        place,
        {
          look: `${look} ${value}`,
          specs: [['بسامد', `${fa(Number(value))} ${unit}`]],
          aliases: [`${Number(value)}mhz`],
        },
      );
    }),
  );
  return [...inductors, ...crystals];
}

export function circuitProtection(): Article[] {
  const amps = [1, 2, 5, 3, 10, 0.5, 15, 6, 8, 4, 20, 0.25, 1.5, 2.5, 30];
  // Blade colors depend on the current: 15 A is yellow, 8 A red, 5 A amber. Exactly 12 is still
  // red and exactly 6 still amber.
  const fuses = amps.flatMap((value, place) =>
    (
      [
        ['فیوز شیشه‌ای', '5X20', 3, 'fuse 20'],
        ['فیوز شیشه‌ای بزرگ', '6X30', 4, 'fuse 30'],
        ['فیوز سرامیکی', 'C5X20', 6, 'fuse 20 white'],
        ['فیوز خودبازگشت', 'RXEF', 9, 'disc yellow'],
        ['فیوز خودرویی', 'ATO', 4, `blade ${value > 12 ? 'yellow' : value > 6 ? 'red' : 'amber'}`],
      ] as const
    ).map(([name, series, price, look]) =>
      plain('circuit-protection', `${name} ${fa(value)} آمپر`, `${series}-${value}A`, price * 1000, place, {
        look: `${look} label=${value}A`,
        specs: [['جریان', `${fa(value)} آمپر`]],
        aliases: [`${value}a`],
      }),
    ),
  );
  // The diameter is whatever stands before the D, 10 for 10D471K, so a new code must keep that
  // form. The price is a full amount here, not thousands.
  const others = ['10D471K', '10D561K', '14D471K', '7D471K', '20D471K', '10D220K', '14D821K'].map(
    (code, place) =>
      plain('circuit-protection', 'وریستور', code, 9000, place, {
        look: `disc blue label=${code.slice(0, 6)}`,
        specs: [['قطر', `${fa(code.split('D')[0] ?? '')} میلی‌متر`]],
        aliases: ['varistor', 'mov'],
      }),
  );
  return [...fuses, ...others];
}

/** An article of a series: the further back in the list of values, the less it sells. */
export function plain(
  category: string,
  name: string,
  part: string,
  price: number,
  place: number,
  rest: { look: string; specs: readonly Spec[]; aliases?: readonly string[] },
): Article {
  // Fame falls 1.6 points a place from 62: place 0 gives 62, place 10 gives 46, and from 38 on it
  // stays at 1. Places may be fractions, since callers add offsets for voltage. The price is taken
  // as it is, so callers multiply thousands beforehand.
  return {
    category,
    name,
    part,
    price,
    fame: Math.max(1, Math.round(62 - place * 1.6)),
    look: rest.look,
    specs: rest.specs,
    aliases: rest.aliases ?? [],
  };
}
