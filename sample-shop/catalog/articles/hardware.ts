/*
 * Generates catalog articles for connectors, wire, switches, relays, power supplies, fasteners and
 * enclosures by crossing a list of sizes or ratings with a table of product variants. Each
 * combination goes through `plain`, with the part number and price computed from the two entries.
 * List positions feed the position number, so the unsorted order of the size lists affects the
 * output. Items sold in several colours spread the `plain` result and add a `choice` label with
 * `models` built from `wireColors`. Table prices are in thousands.
 */
import { type Article, fa } from './article.ts';
import { plain } from './passives.ts';

/**
 * Pairs the option label shown to the buyer with the colour word used in `look`. Wires, shrink
 * tubes and panel switches share this list, so adding a colour here adds a model to all three.
 */
const wireColors = [
  ['مشکی', 'black'],
  ['قرمز', 'red'],
  ['آبی', 'blue'],
  ['زرد', 'yellow'],
  ['سبز', 'green'],
  ['سفید', 'white'],
] as const;

export function connectors(): Article[] {
  // The price is a base plus a share that equals the base at 14 pins: a 40-pin PH costs 3 + 120 /
  // 14 = 11.57, rounded to 12000. The pitch spec is read from the end of the series code, so a new
  // series ending in neither 127 nor 200 is listed as 2.54 mm.
  const headers = [40, 6, 8, 4, 3, 2, 10, 16, 20, 5, 7, 12, 15, 14].flatMap((pins, place) =>
    (
      [
        ['پین هدر نری صاف', 'PH', 3, 'header'],
        ['پین هدر مادگی', 'FH', 5, 'header female=yes'],
        ['پین هدر نری ۹۰ درجه', 'PHR', 4, 'header angle=yes'],
        ['پین هدر نری دوردیفه', 'PHD', 6, 'header double=yes'],
        ['پین هدر مادگی دوردیفه', 'FHD', 9, 'header double=yes female=yes'],
        ['پین هدر ظریف گام ۱٫۲۷', 'PH127', 8, 'header thin=yes'],
        ['پین هدر گام ۲ میلی‌متر', 'PH200', 6, 'header thin=yes'],
        ['پین هدر پایه‌بلند مادگی', 'FHL', 9, 'header female=yes long=yes'],
      ] as const
    ).map(([name, series, price, look], step) =>
      plain(
        'pin-headers',
        `${name} ${fa(pins)} پین`,
        `${series}-${pins}P`,
        Math.round(price + (pins * price) / 14) * 1000,
        place + step * 3,
        {
          look: `${look} ${pins}`,
          specs: [
            ['پین', `${fa(pins)} عدد`],
            [
              'گام',
              series.endsWith('127') ? '۱٫۲۷ میلی‌متر' : series.endsWith('200') ? '۲ میلی‌متر' : '۲٫۵۴ میلی‌متر',
            ],
          ],
          aliases: ['پین هدر', 'pin header'],
        },
      ),
    ),
  );
  // The title leaves out the series, so XH2.54 and PH2.0 plugs with equal pins and form read
  // alike; the part number and series spec tell them apart. XH2.54-2W costs 9 + 1.4 = 10.4,
  // rounded to 10000.
  const plugs = ['XH2.54', 'PH2.0', 'ZH1.5', 'SH1.0', 'GH1.25', 'VH3.96', 'SM2.54'].flatMap((series, kind) =>
    [2, 3, 4, 5, 6, 8, 10, 7, 12].flatMap((pins, place) =>
      (
        [
          ['با سیم ۲۰ سانتی', 'W', 9, 'wired=yes'],
          ['نری روی برد', 'M', 3, 'male=yes'],
          ['مادگی با پین', 'F', 3, ''],
        ] as const
      ).map(([form, letter, price, look], step) =>
        plain(
          'jst-connectors',
          `کانکتور JST ${fa(pins)} پین ${form}`,
          `${series}-${pins}${letter}`,
          Math.round(price + pins * 0.7) * 1000,
          place + kind * 3 + step * 2,
          {
            look: `jst ${pins} ${look}`,
            specs: [
              ['پین', `${fa(pins)} عدد`],
              ['سری', series],
            ],
            aliases: ['jst', 'کانکتور مخابراتی'],
          },
        ),
      ),
    ),
  );
  // Table prices are for two poles and scale with the count: three poles of KF2EDG-5.08 cost 9 × 3
  // / 2 = 13.5, rounded to 14000. The pitch is the text after the hyphen in the series, so KF7620,
  // which has none, falls back to 7.62.
  const terminals = [2, 3, 4, 6, 8, 5, 10, 12].flatMap((poles, place) =>
    (
      [
        ['ترمینال پیچی', 'KF301-5.08', 4, 'blue'],
        ['ترمینال فونیکس کشویی', 'KF2EDG-5.08', 9, 'green'],
        ['ترمینال پیچی کوچک', 'KF128-2.54', 6, 'green'],
        ['ترمینال پیچی بلند', 'KF128-5.0', 5, 'green'],
        ['ترمینال فنری', 'KF141-2.54', 9, 'black'],
        ['ترمینال کشویی کوچک', 'KF2EDG-3.81', 9, 'green'],
        ['ترمینال برق شهر', 'KF7620', 12, 'black'],
      ] as const
    ).map(([name, series, price, look], step) =>
      plain(
        'terminal-blocks',
        `${name} ${fa(poles)} پایه`,
        `${series}-${poles}P`,
        Math.round((price * poles) / 2) * 1000,
        place * 2 + step * 3,
        {
          look: `terminal ${look} ${poles}`,
          specs: [
            ['پایه', `${fa(poles)} عدد`],
            ['گام', `${fa(series.split('-')[1] ?? '7.62')} میلی‌متر`],
          ],
          aliases: ['ترمینال', 'terminal'],
        },
      ),
    ),
  );
  return [...headers, ...plugs, ...terminals];
}

export function wires(): Article[] {
  const choice = 'رنگ';
  const hookup = [22, 24, 18, 20, 26, 16, 14, 28, 12, 30].flatMap((gauge, place) =>
    (
      [
        ['سیم افشان', 'AWG', 8, 'هر متر'],
        ['سیم سیلیکونی نسوز', 'SIL', 18, 'هر متر'],
        ['سیم مفتولی', 'SOLID', 7, 'هر متر'],
        ['سیم افشان', 'ROLL', 480, 'حلقهٔ ۱۰۰ متری'],
      ] as const
    ).map(([name, series, price, unit], step): Article => {
      // A larger AWG number means thinner wire, so dividing by the gauge lowers the price. The
      // table price is the one for gauge 30, where 34 / 34 is 1; stranded wire at 8 comes to 17000
      // for gauge 12 and 10000 for gauge 22, from 10.46.
      const cost = Math.round((price * 34) / (gauge + 4)) * 1000;
      // `choice` and `models` come after the spread, so they win over fields of the same name from
      // `plain`. Colours don't change the price: each model repeats `cost`, and the black base
      // look matches the first model.
      return {
        ...plain(
          'hookup-wires',
          `${name} نمرهٔ ${fa(gauge)}، ${unit}`,
          `${series}-${gauge}`,
          cost,
          place + step * 4,
          {
            look: 'wire black',
            specs: [
              ['نمره', `AWG ${gauge}`],
              ['فروش', unit],
            ],
            aliases: ['سیم', 'wire'],
          },
        ),
        choice,
        models: wireColors.map(([option, color]) => ({ option, price: cost, look: `wire ${color}` })),
      };
    }),
  );
  const tubes = [3, 2, 4, 6, 1.5, 8, 10, 5, 12, 16, 20, 25, 30].map((size, place): Article => {
    // Size 1.5 gives 4 + 2.7 = 6.7, rounded to 7000, under part number HST-1.5.
    const cost = Math.round(4 + size * 1.8) * 1000;
    return {
      ...plain('heat-shrink', `وارنیش حرارتی ${fa(size)} میلی‌متر، هر متر`, `HST-${size}`, cost, place * 2, {
        look: 'tube black',
        specs: [
          ['قطر', `${fa(size)} میلی‌متر`],
          ['جمع شدن', '۲ به ۱'],
        ],
        aliases: ['شیرینک', 'روکش حرارتی', 'heat shrink'],
      }),
      choice,
      models: wireColors.map(([option, color]) => ({ option, price: cost, look: `tube ${color}` })),
    };
  });
  return [...hookup, ...tubes];
}

export function switchesAndRelays(): Article[] {
  // The price depends on the variant index, not the height: 8000, 11000 and 14000 down the table.
  // Reordering the variants therefore changes their prices.
  const tact = ['4.3', '5', '7', '9', '6', '8', '10', '13', '17'].flatMap((height, place) =>
    (
      [
        ['شستی چهارپایه', 'TS-66', 'tact', '۶ در ۶'],
        ['شستی چهارپایهٔ بزرگ', 'TS-1212', 'tact wide=yes', '۱۲ در ۱۲'],
        ['شستی SMD', 'TS-SMD', 'tact', '۶ در ۶'],
      ] as const
    ).map(([name, series, look, size], step) =>
      plain(
        'switches',
        `${name} ${fa(height)} میلی‌متر، بستهٔ ۵ تایی`,
        `${series}-${height}`,
        (8 + step * 3) * 1000,
        place * 2 + step * 3,
        {
          look,
          specs: [
            ['اندازه', `${size} میلی‌متر`],
            ['ارتفاع', `${fa(height)} میلی‌متر`],
          ],
          aliases: ['میکروسوئیچ', 'تک سوئیچ', 'کلید فشاری'],
        },
      ),
    ),
  );
  const panel = (
    [
      ['کلید راکر دوحالته', 'KCD1-101', 12, 'switch', ''],
      ['کلید راکر چراغ‌دار', 'KCD4-201', 28, 'switch lamp=yes', ''],
      ['شستی فلزی پنلی چراغ‌دار', 'LAS-16', 98, 'pushbutton', 'ضدآب'],
      ['شستی پنلی پلاستیکی', 'PBS-110', 14, 'pushbutton plastic=yes', ''],
      ['شستی بازی آرکید', 'ARC-30', 45, 'pushbutton plastic=yes', ''],
    ] as const
  ).map(([name, part, price, look, more], place): Article => {
    // An empty `more` must give an empty list, or the article would carry a feature row with no
    // value.
    const specs = more ? ([['ویژگی', more]] as const) : [];
    return {
      ...plain('switches', name, part, price * 1000, place * 3, {
        look: `${look} red`,
        specs,
        aliases: ['کلید', 'switch'],
      }),
      choice: 'رنگ',
      models: wireColors.map(([option, color]) => ({
        option,
        price: price * 1000,
        look: `${look} ${color}`,
      })),
    };
  });
  // Price follows the relay series whatever the coil voltage, so SRD-5VDC and SRD-48VDC both cost
  // 15000.
  const relays = [5, 12, 24, 9, 48, 6].flatMap((volts, place) =>
    (
      [
        ['رلهٔ مکعبی ۱۰ آمپر', 'SRD', 15, 'relay blue'],
        ['رلهٔ میلون دوکنتاکت', 'HK19F', 28, 'relay yellow'],
        ['رلهٔ ۳۰ آمپر', 'SLA', 48, 'relay black'],
        ['رلهٔ شیشه‌ای هشت‌پایه', 'MY2N', 98, 'relay clear'],
        ['رلهٔ خودرویی ۴۰ آمپر', 'JD1914', 65, 'relay black'],
      ] as const
    ).map(([name, series, price, look], step) =>
      plain(
        'relays',
        `${name} ${fa(volts)} ولت`,
        `${series}-${volts}VDC`,
        price * 1000,
        place * 3 + step * 4,
        {
          look: `${look} label=${volts}VDC`,
          specs: [['ولتاژ بوبین', `${fa(volts)} ولت`]],
          aliases: ['رله', 'relay'],
        },
      ),
    ),
  );
  return [...tact, ...panel, ...relays];
}

export function supplies(): Article[] {
  const boxes = [12, 24, 5, 48, 36].flatMap((volts, kind) =>
    [5, 10, 2, 20, 3, 15, 30, 8].map((amps, place) => {
      // Wattage drives the part number, price and drawn case size. 12 V at 5 A is 60 W: part
      // S-60-12, priced 190 + 174 = 364, so 364000. Both size limits are exclusive, so exactly 60
      // W still gets the smallest case, while 240 W gets the largest. The underscore in the label
      // keeps spaces out of it, since spaces separate the words of a look.
      const watts = volts * amps;
      return plain(
        'switching-supplies',
        `منبع تغذیهٔ سوئیچینگ ${fa(volts)} ولت ${fa(amps)} آمپر`,
        `S-${watts}-${volts}`,
        Math.round(190 + watts * 2.9) * 1000,
        place * 2 + kind * 3,
        {
          look: `smps ${watts > 200 ? '215x115' : watts > 60 ? '159x98' : '110x78'} label=${volts}V_${amps}A`,
          specs: [
            ['ولتاژ', `${fa(volts)} ولت`],
            ['جریان', `${fa(amps)} آمپر`],
            ['توان', `${fa(watts)} وات`],
          ],
          aliases: ['ترانس', 'پاور', 'power supply'],
        },
      );
    }),
  );
  // Price is a fixed 65 plus 2.6 for each watt: 12 V at 2 A gives 65 + 62.4 = 127.4, rounded to
  // 127000.
  const adapters = [12, 9, 5, 24, 19, 6, 15].flatMap((volts, kind) =>
    [2, 1, 3, 5, 0.5].map((amps, place) =>
      plain(
        'adapters',
        `آداپتور ${fa(volts)} ولت ${fa(amps)} آمپر فیش ۵٫۵`,
        `ADP-${volts}V-${amps}A`,
        Math.round(65 + volts * amps * 2.6) * 1000,
        place * 3 + kind * 3,
        {
          look: 'adapter black',
          specs: [
            ['ولتاژ', `${fa(volts)} ولت`],
            ['جریان', `${fa(amps)} آمپر`],
            ['فیش', '۵٫۵ در ۲٫۱ میلی‌متر'],
          ],
          aliases: ['شارژر', 'adapter'],
        },
      ),
    ),
  );
  return [...boxes, ...adapters];
}

export function mechanics(): Article[] {
  const lengths = [10, 15, 20, 6, 8, 12, 25, 30, 5, 40];
  // Crosses 4 threads, 10 lengths and 5 kinds into 200 articles. Length adds to the price but
  // thread doesn't: a 15 mm brass spacer costs 25 + 7.5 = 32.5, rounded up to 33000. The alias
  // test `step < 3` relies on the three spacer rows coming before the screws.
  const spacers = ['M3', 'M2.5', 'M2', 'M4'].flatMap((thread, kind) =>
    lengths.flatMap((length, place) =>
      (
        [
          ['اسپیسر برنجی نری مادگی', 'SPC', 'spacer brass', 25],
          ['اسپیسر پلاستیکی', 'NYL', 'spacer white', 15],
          ['اسپیسر برنجی دو سر مادگی', 'SPF', 'spacer brass round=yes', 25],
          ['پیچ چهارسو', 'SCR', 'screw silver', 9],
          ['پیچ آلن مشکی', 'HEX', 'screw black', 14],
        ] as const
      ).map(([name, series, look, price], step) =>
        plain(
          'spacers-screws',
          `${name} ${fa(length)} میلی‌متر، بستهٔ ۱۰ تایی`,
          `${series}-${thread}X${length}`,
          Math.round(price + length / 2) * 1000,
          place + kind * 3 + step * 4,
          {
            look: `${look} length=${length}`,
            specs: [
              ['رزوه', thread],
              ['طول', `${fa(length)} میلی‌متر`],
            ],
            aliases: [thread.toLowerCase(), step < 3 ? 'اسپیسر' : 'پیچ'],
          },
        ),
      ),
    ),
  );
  // Width, height and depth in millimetres. Part numbers use the first two, so a new size must not
  // repeat an existing width and height pair, even with another depth.
  const sizes = [
    [100, 68, 50],
    [115, 90, 55],
    [60, 36, 25],
    [158, 90, 60],
    [85, 58, 33],
    [200, 120, 75],
    [125, 80, 32],
    [70, 45, 18],
    [180, 140, 70],
    [240, 160, 90],
  ] as const;
  // The price grows with the front area, not the depth: the plastic 100 by 68 box costs 6800 × 0.5
  // / 100 + 20 = 54, so 54000.
  const boxes = sizes.flatMap(([width, height, depth], place) =>
    (
      [
        ['جعبهٔ پلاستیکی', 'BOX', 'box grey', 0.5],
        ['جعبهٔ ضدآب با لولا', 'IP65', 'box white', 0.9],
        ['جعبهٔ آلومینیومی', 'ALU', 'box silver', 1.9],
        ['جعبهٔ ریلی تابلویی', 'DIN', 'box green', 1.1],
      ] as const
    ).map(([name, series, look, price], step) =>
      plain(
        'enclosures',
        `${name} ${fa(width)} در ${fa(height)} در ${fa(depth)} میلی‌متر`,
        `${series}-${width}-${height}`,
        Math.round((width * height * price) / 100 + 20) * 1000,
        place * 2 + step * 4,
        {
          look: `${look} ${width}x${height}`,
          specs: [['اندازه', `${fa(width)} در ${fa(height)} در ${fa(depth)} میلی‌متر`]],
          aliases: ['قاب', 'باکس', 'box'],
        },
      ),
    ),
  );
  return [...spacers, ...boxes];
}
