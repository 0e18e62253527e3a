/*
 * Turns compact hand-written lists of diodes, transistors, MOSFETs and LEDs into articles. Text
 * tables go through `rows`, are destructured by position, and reach `plain` with the price cell
 * multiplied up from thousands. The row index becomes the place, so a lower row means less fame;
 * the factors and offsets on it set how the groups of one category rank against each other. LEDs
 * skip the tables: a local builder adds color models to the article from `plain`.
 */
import { type Article, fa } from './article.ts';
import { plain } from './passives.ts';

/** Part numbers with what a shopper wants to know of each: "number/price/value". */
function rows(text: string): string[][] {
  // A line break or a semicolon ends a row, and the outer trim keeps a break at either end from
  // making an empty one. A slash separates cells, so no value may contain one. Empty cells are
  // kept, which holds later cells at their index.
  return text
    .trim()
    .split(/\s*\n\s*|\s*;\s*/)
    .map((row) => row.split('/').map((cell) => cell.trim()));
}

export function diodes(): Article[] {
  // Each row gives a leaded article and an SMD one. 1N4007 with price 2 costs 14,000 leaded and
  // 16,000 as 1N4007-SMA, which also ranks 8 places lower. The small SMD body shows the last four
  // characters, 4007.
  const rectifiers =
    rows(`1N4007/2/۱ آمپر ۱۰۰۰ ولت; 1N4148/1/۲۰۰ میلی‌آمپر سریع; 1N5819/3/۱ آمپر شاتکی; 1N5408/5/۳ آمپر ۱۰۰۰ ولت
    1N5822/6/۳ آمپر شاتکی; FR107/3/۱ آمپر سریع; UF4007/4/۱ آمپر فوق سریع; 6A10/12/۶ آمپر ۱۰۰۰ ولت; 10A10/18/۱۰ آمپر ۱۰۰۰ ولت
    HER308/7/۳ آمپر سریع; SR560/9/۵ آمپر شاتکی; 1N4001/2/۱ آمپر ۵۰ ولت; BAT85/5/شاتکی سیگنال; 1N60/4/ژرمانیوم`).flatMap(
      ([part = '', price = '', rating = ''], place) => [
        plain('diodes', `دیود ${rating}، بستهٔ ۱۰ تایی`, part, Number(price) * 7000, place * 2, {
          look: `diode ${part === '1N4148' ? 'glass' : 'black'} label=${part}`,
          specs: [['مشخصه', rating]],
          aliases: ['دیود', 'diode'],
        }),
        plain(
          'diodes',
          `دیود SMD ${rating}، بستهٔ ۱۰ تایی`,
          `${part}-SMA`,
          Number(price) * 8000,
          place * 2 + 8,
          {
            look: `smdiode label=${part.slice(-4)}`,
            specs: [
              ['مشخصه', rating],
              ['بسته', 'SMA'],
            ],
          },
        ),
      ],
    );
  // Both power ratings of a voltage share its place, so the list runs by rank and not by voltage.
  // In the part number a V replaces the decimal point: 5.1 gives 1N52-5V1, 12 gives 1N52-12.
  const zener = [
    5.1, 3.3, 12, 5.6, 9.1, 15, 6.2, 24, 4.7, 3.9, 6.8, 7.5, 8.2, 10, 11, 13, 16, 18, 20, 22, 27, 30, 33, 3.6,
    4.3, 36, 47, 51,
  ].flatMap((volts, place) =>
    [
      ['۰٫۵ وات', '1N52', 'glass'],
      ['۱ وات', '1N47', 'black'],
    ].map(([power = '', series = '', make = '']) =>
      plain(
        'diodes',
        `دیود زنر ${fa(volts)} ولت ${power}، بستهٔ ۱۰ تایی`,
        `${series}-${String(volts).replace('.', 'V')}`,
        15_000,
        place,
        {
          look: `diode ${make} label=${volts}V`,
          specs: [
            ['ولتاژ', `${fa(volts)} ولت`],
            ['توان', power],
          ],
          aliases: ['زنر', 'zener'],
        },
      ),
    ),
  );
  // Prices are for single pieces, hence 1000 here against 7000 and 8000 for the packs of ten
  // above. Places count double, so the second bridge has fame 59.
  const bridges = rows(
    `KBP307/9/۳ آمپر; GBJ2510/38/۲۵ آمپر; KBPC3510/58/۳۵ آمپر; DB107/5/۱ آمپر; KBL406/14/۴ آمپر; W10M/6/۱٫۵ آمپر; KBU810/22/۸ آمپر`,
  ).map(([part = '', price = '', amps = ''], place) =>
    plain('diodes', `پل دیود ${amps}`, part, Number(price) * 1000, place * 2, {
      look: `bridge label=${part}`,
      specs: [
        ['جریان', amps],
        ['ولتاژ', '۱۰۰۰ ولت'],
      ],
      aliases: ['پل دیود', 'یکسوساز'],
    }),
  );
  return [...rectifiers, ...zener, ...bridges];
}

export function transistors(): Article[] {
  // The rows hold part, price and type. They are used twice below, once for each package, so a row
  // added here makes two articles.
  const small =
    rows(`BC547/2/NPN; 2N2222A/3/NPN; BC557/2/PNP; S8050/2/NPN; S8550/2/PNP; 2N3904/2/NPN; 2N3906/2/PNP; C1815/2/NPN; A1015/2/PNP
    BC337/3/NPN; BC327/3/PNP; BC548/2/NPN; BC558/2/PNP; 2N5551/3/NPN; 2N5401/3/PNP; MPSA42/4/NPN; S9013/2/NPN; S9012/2/PNP; S9014/2/NPN; S9018/2/NPN; 2N7000/4/ماسفت N; BS170/5/ماسفت N; J113/9/JFET; BF245C/12/JFET`);
  // The price column also decides the package: above 30 an article is shown and described as
  // TO-247, otherwise as TO-220. Raising TIP122 from 14 to 31 would therefore change its package
  // as well.
  const power =
    rows(`TIP122/14/دارلینگتون NPN; TIP41C/9/NPN; TIP42C/9/PNP; TIP127/14/دارلینگتون PNP; BD139/7/NPN; BD140/7/PNP; TIP31C/9/NPN; TIP32C/9/PNP
    2SC5200/48/NPN; 2SA1943/48/PNP; 2N3055/58/NPN; MJE13007/16/NPN; TIP3055/32/NPN; TIP2955/32/PNP; D882/5/NPN; B772/5/PNP; TIP35C/45/NPN; TIP36C/45/PNP; BU508/38/NPN`);
  // The SOT-23 label is the first three digits of the part number with everything else removed:
  // BC547 gives 547, 2N2222A gives 222. The SMD version ranks 10 places below its TO-92 twin.
  return [
    ...small.flatMap(([part = '', price = '', type = ''], place) => [
      plain(
        'transistors',
        `ترانزیستور ${type} با بستهٔ TO-92، بستهٔ ۱۰ تایی`,
        part,
        Number(price) * 9000,
        place,
        {
          look: `to92 label=${part}`,
          specs: [
            ['نوع', type],
            ['بسته', 'TO-92'],
          ],
          aliases: ['ترانزیستور', 'transistor'],
        },
      ),
      plain(
        'transistors',
        `ترانزیستور SMD ${type}، بستهٔ ۱۰ تایی`,
        `${part}-SOT23`,
        Number(price) * 8000,
        place + 10,
        {
          look: `sot23 label=${part.replace(/\D/g, '').slice(0, 3)}`,
          specs: [
            ['نوع', type],
            ['بسته', 'SOT-23'],
          ],
        },
      ),
    ]),
    ...power.map(([part = '', price = '', type = ''], place) =>
      plain('transistors', `ترانزیستور قدرت ${type}`, part, Number(price) * 1000, place * 1.5, {
        look: `${Number(price) > 30 ? 'to247' : 'to220'} label=${part}`,
        specs: [
          ['نوع', type],
          ['بسته', Number(price) > 30 ? 'TO-247' : 'TO-220'],
        ],
        aliases: ['ترانزیستور', 'transistor'],
      }),
    ),
  ];
}

export function mosfets(): Article[] {
  // Cells are part, price, channel and rating. The rating goes into the title and one spec as
  // written, so its wording is what shoppers see.
  const known =
    rows(`IRFZ44N/18/N/۴۹ آمپر ۵۵ ولت; IRF540N/19/N/۳۳ آمپر ۱۰۰ ولت; IRF3205/24/N/۱۱۰ آمپر ۵۵ ولت; IRLZ44N/24/N/۴۷ آمپر، سطح منطقی; IRF9540N/28/P/۲۳ آمپر ۱۰۰ ولت
    IRF840/24/N/۸ آمپر ۵۰۰ ولت; IRF640N/22/N/۱۸ آمپر ۲۰۰ ولت; IRF4905/38/P/۷۴ آمپر ۵۵ ولت; IRF520N/16/N/۹ آمپر ۱۰۰ ولت; IRF740/22/N/۱۰ آمپر ۴۰۰ ولت
    IRF1404/42/N/۲۰۲ آمپر ۴۰ ولت; IRFP460/98/N/۲۰ آمپر ۵۰۰ ولت; IRFP250N/65/N/۳۰ آمپر ۲۰۰ ولت; IRFP260N/85/N/۵۰ آمپر ۲۰۰ ولت; IRF530N/17/N/۱۷ آمپر ۱۰۰ ولت
    IRF630/18/N/۹ آمپر ۲۰۰ ولت; STP75NF75/32/N/۸۰ آمپر ۷۵ ولت; IRL540N/32/N/۳۶ آمپر، سطح منطقی; IRF9530N/24/P/۱۴ آمپر ۱۰۰ ولت; IRF1010E/32/N/۸۴ آمپر ۶۰ ولت
    FQP30N06L/35/N/۳۲ آمپر، سطح منطقی; IRFP4568/245/N/۱۷۱ آمپر ۱۵۰ ولت; IRFB4110/78/N/۱۸۰ آمپر ۱۰۰ ولت; K2611/45/N/۹ آمپر ۹۰۰ ولت`);
  const chips = rows(
    `AO3400/2/N/۵٫۸ آمپر ۳۰ ولت; AO3401/2/P/۴ آمپر ۳۰ ولت; SI2302/2/N/۲٫۸ آمپر ۲۰ ولت; SI2301/2/P/۲٫۳ آمپر ۲۰ ولت; BSS138/2/N/۲۰۰ میلی‌آمپر; BSS84/2/P/۱۳۰ میلی‌آمپر; 2N7002/1/N/۱۱۵ میلی‌آمپر`,
  );
  // The third cell is left empty on purpose of position: the code below skips it and reads the
  // rating from the fourth, as in the other two tables.
  const igbt = rows(
    `FGH60N60/185//۶۰ آمپر ۶۰۰ ولت; IRG4PC50U/245//۵۵ آمپر ۶۰۰ ولت; FGA25N120/145//۲۵ آمپر ۱۲۰۰ ولت; H20R1203/158//۲۰ آمپر ۱۲۰۰ ولت`,
  );
  // Here the package look follows the `IRFP` prefix and not the price, so IRFB4110 at 78 is still
  // `to220`. Chip prices are multiplied by 9000 because they sell in packs of ten. IGBTs start 10
  // places down and drop 6 a row, from fame 46 to 17.
  return [
    ...known.map(([part = '', price = '', channel = '', rating = ''], place) =>
      plain('mosfets', `ماسفت کانال ${channel}، ${rating}`, part, Number(price) * 1000, place * 1.2, {
        look: `${part.startsWith('IRFP') ? 'to247' : 'to220'} label=${part}`,
        specs: [
          ['کانال', channel],
          ['جریان و ولتاژ', rating],
        ],
        aliases: ['ماسفت', 'mosfet', 'ماسفیت'],
      }),
    ),
    ...chips.map(([part = '', price = '', channel = '', rating = ''], place) =>
      plain(
        'mosfets',
        `ماسفت SMD کانال ${channel}، ${rating}، بستهٔ ۱۰ تایی`,
        part,
        Number(price) * 9000,
        place * 3,
        {
          look: `sot23 label=${part.replace(/\D/g, '').slice(0, 3)}`,
          specs: [
            ['کانال', channel],
            ['جریان و ولتاژ', rating],
            ['بسته', 'SOT-23'],
          ],
          aliases: ['ماسفت', 'mosfet'],
        },
      ),
    ),
    ...igbt.map(([part = '', price = '', , rating = ''], place) =>
      plain('mosfets', `IGBT ${rating}`, part, Number(price) * 1000, place * 6 + 10, {
        look: `to247 label=${part}`,
        specs: [['جریان و ولتاژ', rating]],
        aliases: ['igbt', 'جوشکاری'],
      }),
    ),
  ];
}

/**
 * The order matters twice: it is the order of the models, and `family` charges more from the sixth
 * color on.
 */
const lights = [
  ['قرمز', 'red'],
  ['سبز', 'green'],
  ['آبی', 'blue'],
  ['سفید مهتابی', 'white'],
  ['زرد', 'yellow'],
  ['سفید آفتابی', 'warm'],
  ['نارنجی', 'orange'],
  ['صورتی', 'pink'],
  ['بنفش', 'purple'],
] as const;

export function leds(): Article[] {
  // Builds one article with a model for each color; the article itself is shown in red. `price` is
  // in thousands and `look` is called once per color. The first five colors cost the base price,
  // the rest a quarter more, rounded to a whole thousand: a base of 11 gives 11,000 and 14,000.
  const family = (
    name: string,
    part: string,
    price: number,
    place: number,
    look: (color: string) => string,
    specs: Article['specs'],
    alias = 'ال ای دی',
  ): Article => ({
    ...plain('leds', name, part, price * 1000, place, { look: look('red'), specs, aliases: [alias, 'led'] }),
    choice: 'رنگ نور',
    models: lights.map(([option, color], step) => ({
      option,
      price: Math.round(price * (step < 5 ? 1 : 1.25)) * 1000,
      look: look(color),
    })),
  });
  // Each size gives a matte and a clear family. Sizes are 5 places apart and clear adds 4, so they
  // interleave: 3 mm matte at 0, 3 mm clear at 4, 5 mm matte at 5.
  const single = [3, 5, 8, 10].flatMap((size, place) => [
    family(
      `LED ${fa(size)} میلی‌متری مات، بستهٔ ۱۰ تایی`,
      `LED-${size}MM`,
      8 + size,
      place * 5,
      (color) => `led ${color} ${size}`,
      [
        ['قطر', `${fa(size)} میلی‌متر`],
        ['بدنه', 'رنگی مات'],
      ],
    ),
    family(
      `LED ${fa(size)} میلی‌متری پرنور شفاف، بستهٔ ۱۰ تایی`,
      `LED-${size}MM-HB`,
      12 + size,
      place * 5 + 4,
      (color) => `led ${color} ${size} clear=yes`,
      [
        ['قطر', `${fa(size)} میلی‌متر`],
        ['بدنه', 'شفاف'],
      ],
    ),
  ]);
  // All sizes share a base price of 15, so the dearer colors cost 19,000. The first size starts at
  // place 6, behind both 3 mm families and the 5 mm matte one.
  const chips = ['0805', '0603', '1206', '5050', '3528', '2835'].map((size, place) =>
    family(
      `LED SMD ${fa(size)}، بستهٔ ۲۰ تایی`,
      `LED-${size}`,
      15,
      place * 3 + 6,
      (color) => `smdled ${color} size=${size}`,
      [['اندازه', fa(size)]],
    ),
  );
  const strips = [
    ['۱۲ ولت ۶۰ LED در متر، بدون روکش', 'STRIP-2835-60', 145],
    ['۱۲ ولت ۱۲۰ LED در متر، بدون روکش', 'STRIP-2835-120', 245],
    ['۱۲ ولت ضدآب با روکش سیلیکونی', 'STRIP-5050-IP65', 285],
    ['۵ ولت با درگاه USB', 'STRIP-USB-5V', 98],
  ] as const;
  // The addressable strip bypasses `family`, so it has no color choice, and its price is a full
  // amount. Its `fame` and `code` come after the spread, since 88 has to replace the 62 from
  // `plain`. Power LEDs are priced by formula: 5 W is 6 + 5 * 2.4 = 18, so 18,000, or 23,000 in
  // the dearer colors. Up to 5 W they have the star shape, above it the square one.
  return [
    ...single,
    ...chips,
    ...strips.map(([kind, part, price], place) =>
      family(
        `نوار LED ${kind}`,
        part,
        price,
        place * 4,
        (color) => `strip ${color}`,
        [['طول', '۵ متر']],
        'ریسه',
      ),
    ),
    {
      ...plain('leds', 'نوار LED قابل آدرس‌دهی ۵ ولت، هر متر', 'WS2812B-60', 185_000, 0, {
        look: 'strip clear color=rainbow',
        specs: [
          ['LED در متر', '۶۰ عدد'],
          ['ولتاژ', '۵ ولت'],
        ],
        aliases: ['نئوپیکسل', 'neopixel', 'ریسه'],
      }),
      fame: 88,
      code: 'neopixel',
    },
    ...[1, 3, 5, 10, 20, 30, 50, 100].map((watts, place) =>
      family(
        `LED قدرت ${fa(watts)} وات`,
        `PLED-${watts}W`,
        6 + watts * 2.4,
        place * 4 + 10,
        (color) => `pled ${color} ${watts > 5 ? 'square' : 'star'}`,
        [['توان', `${fa(watts)} وات`]],
        'پاور ال ای دی',
      ),
    ),
  ];
}
