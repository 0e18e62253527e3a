/*
 * Expands compact tables of integrated circuits into catalog articles. Lists of part numbers go
 * through `family`, which turns one text row into an article for each package; the STM32,
 * 74-series and fixed-voltage regulator ranges cross small arrays with nested flatMap calls
 * instead. Both paths end in `plain`, which receives a category, title, part number, price,
 * position number and details. Table prices are in thousands and are multiplied by 1000 last,
 * after any rounding. The exported functions don't depend on one another, so they can be called in
 * any order.
 */
import { type Article, fa } from './article.ts';
import { plain } from './passives.ts';

/** Chips of one kind in their packages: `numbers` holds "number/price/what it does" or bare numbers. */
function family(
  category: string,
  title: string,
  numbers: string,
  packages: readonly (readonly [name: string, look: string, factor: number])[],
  alias: string[],
  defaults: { price?: number; place?: number } = {},
): Article[] {
  // A semicolon followed by a newline counts as one separator. An empty list or a trailing
  // semicolon still leaves one empty row, which would become an article with an empty part number,
  // so lists must end on a real entry.
  return numbers
    .trim()
    .split(/\s*;\s*|\s*\n\s*/)
    .flatMap((row, place) => {
      // Defaults fill in absent fields, not empty ones: a bare number gets `defaults.price` or 15,
      // while an empty middle field converts to 0 and ends at the floor of 1000. Fields can't
      // contain a slash or semicolon.
      const [part = '', price = String(defaults.price ?? 15), does = ''] = row.split('/');
      // The first package keeps the bare part number; later ones append their name without its
      // hyphen, which keeps the numbers distinct. With `dip8`, a row starting "LM393P/9" gives
      // LM393P at 9000 and LM393P-SOP8 at 7000, since 9 × 0.8 = 7.2 rounds to 7. Empty title
      // pieces are filtered out to avoid stray spaces.
      return packages.map(([pack, look, factor], step) =>
        plain(
          category,
          [title, does, `با بستهٔ ${pack}`].filter(Boolean).join(' '),
          step === 0 ? part : `${part}-${pack.replace('-', '')}`,
          Math.max(1, Math.round(Number(price) * factor)) * 1000,
          place + step * 6 + (defaults.place ?? 0),
          {
            look: `${look} label=${part}`,
            specs: [['بسته', pack], ...(does ? ([['کاربرد', does]] as const) : [])],
            aliases: alias,
          },
        ),
      );
    });
}

/**
 * Order matters in these package tables: the first entry gets the unsuffixed part number, and its
 * factor of 1 makes the listed price its own price.
 */
const dip8 = [
  ['DIP-8', 'dip 8', 1],
  ['SOP-8', 'so 8', 0.8],
] as const;
const dip14 = [
  ['DIP-14', 'dip 14', 1],
  ['SOP-14', 'so 14', 0.9],
] as const;
const dip16 = [
  ['DIP-16', 'dip 16', 1],
  ['SOP-16', 'so 16', 0.9],
] as const;
const to220 = [['TO-220', 'to220', 1]] as const;

export function microcontrollers(): Article[] {
  const avr = family(
    'microcontrollers',
    'میکروکنترلر AVR',
    'ATMEGA328P-PU/185; ATMEGA8A-PU/145; ATMEGA32A-PU/265; ATMEGA16A-PU/245; ATTINY85-20PU/118; ATTINY13A-PU/58; ATTINY2313A-PU/128; ATMEGA88PA-PU/165; ATMEGA1284P-PU/490; ATTINY84A-PU/135; ATTINY45-20PU/98; ATMEGA162-16PU/345',
    [
      ['DIP', 'dip 28', 1],
      ['TQFP', 'qfp 32', 0.9],
    ],
    ['ای وی آر', 'avr', 'میکرو'],
  );
  const flat = family(
    'microcontrollers',
    'میکروکنترلر AVR',
    'ATMEGA2560-16AU/690; ATMEGA128A-AU/385; ATMEGA64A-AU/325; ATMEGA32U4-AU/285; AT90USB1286/590; ATXMEGA128A1/780',
    [['TQFP', 'qfp 64', 1]],
    ['ای وی آر', 'avr', 'میکرو'],
  );
  // The ending is written I-P because a slash separates fields: "I/P/345" would put "P" in the
  // price field, and Number("P") is NaN.
  const pic = family(
    'microcontrollers',
    'میکروکنترلر PIC',
    'PIC16F877A-I-P/345; PIC16F628A-I-P/165; PIC18F4550-I-P/545; PIC12F675-I-P/85; PIC16F84A-04-P/245; PIC18F2550-I-SP/465; PIC16F1827-I-P/145; PIC18F45K22-I-P/398; PIC12F1840-I-P/118',
    [
      ['DIP', 'dip 28', 1],
      ['SOIC', 'so 28', 0.9],
    ],
    ['پیک', 'pic', 'میکرو'],
  );
  const lines = [
    ['F030', 48],
    ['F103', 165],
    ['F407', 485],
    ['G030', 42],
    ['F411', 325],
    ['L151', 285],
    ['G431', 245],
    ['F072', 145],
    ['F303', 265],
    ['L476', 545],
    ['H743', 1450],
    ['F746', 1150],
    ['G071', 98],
    ['L053', 165],
  ] as const;
  const pins = [
    ['C', 48],
    ['R', 64],
    ['V', 100],
    ['K', 32],
  ] as const;
  const flash = [
    ['8', 64],
    ['B', 128],
    ['C', 256],
    ['E', 512],
  ] as const;
  // Crosses 14 lines, 4 pin codes and 4 flash sizes into 224 articles. The price factor uses the
  // indexes in `pins` and `flash`, not the counts, so reordering either table changes prices.
  // STM32F103VET6 has wide 2 and deep 3: 165 × 1.84 = 303.6, hence 304000.
  const stm = lines.flatMap(([line, price], place) =>
    pins.flatMap(([pin, count], wide) =>
      flash.map(([size, kilobytes], deep) =>
        plain(
          'microcontrollers',
          `میکروکنترلر ARM با ${fa(count)} پایه و ${fa(kilobytes)} کیلوبایت حافظه`,
          `STM32${line}${pin}${size}T6`,
          Math.round(price * (1 + wide * 0.12 + deep * 0.2)) * 1000,
          place * 2 + wide * 4 + deep * 5,
          {
            look: `qfp ${count} label=${line}${pin}${size}`,
            specs: [
              ['پایه', `${fa(count)} عدد`],
              ['حافظهٔ فلش', `${fa(kilobytes)} کیلوبایت`],
              ['بسته', 'LQFP'],
            ],
            aliases: ['stm32', 'آرم', 'میکرو'],
          },
        ),
      ),
    ),
  );
  return [...avr, ...flat, ...pic, ...stm];
}

/**
 * A row's third field completes the title given to `family`, so rows are grouped by title wording
 * as well as by package. Several calls receive the same `alias` array, so treat it as read-only.
 */
export function amplifiers(): Article[] {
  const alias = ['آپ امپ', 'op amp', 'تقویت کننده'];
  return [
    ...family('amplifier-ics', 'آی‌سی مقایسه‌گر', 'LM393P/9/دوتایی; LM311P/14/تکی', dip8, alias),
    ...family('amplifier-ics', 'آی‌سی مقایسه‌گر', 'LM339N/10/چهارتایی', dip14, alias),
    ...family(
      'amplifier-ics',
      'آی‌سی تقویت‌کنندهٔ',
      'LM358P/9/دوتایی; LM741CN/12/تکی; TL072CP/18/صوتی دوتایی; NE5532P/18/کم‌نویز; LM386N/15/صوتی; TL082CP/18/دوتایی; OP07CP/28/دقیق; AD620ANZ/485/ابزار دقیق; INA128P/690/ابزار دقیق; LF353P/22/دوتایی; MCP6002/22/ریل به ریل; RC4558P/12/صوتی دوتایی; CA3140EZ/145/ورودی ماسفت; OPA2134PA/285/صوتی حرفه‌ای; LMV358/12/ریل به ریل; MCP602/28/ریل به ریل; NE5534P/25/کم‌نویز',
      dip8,
      alias,
    ),
    ...family(
      'amplifier-ics',
      'آی‌سی تقویت‌کنندهٔ',
      'LM324N/9/چهارتایی; TL074CN/22/چهارتایی; TL084CN/22/چهارتایی; LM3900N/32/چهارتایی; MCP6004/32/ریل به ریل',
      dip14,
      alias,
    ),
    ...family(
      'amplifier-ics',
      'آی‌سی تقویت‌کنندهٔ صوتی قدرت',
      'TDA2030A/28/۱۸ وات; TDA7294/185/۱۰۰ وات; TDA2050/45/۳۲ وات; LM1875T/145/۲۰ وات; TDA7297/48/۱۵ وات; LM3886TF/385/۶۸ وات; TDA7388/165/چهارکاناله',
      to220,
      ['امپلی فایر', 'آمپلی فایر'],
    ),
  ];
}

export function regulators(): Article[] {
  const alias = ['رگولاتور', 'regulator'];
  // Voltages are padded to two digits in part numbers, so 5 gives L7805CV and 78L05. The CV ending
  // depends on the row index, so inserting a series among the first two rows shifts it. The
  // negative sign word carries its own trailing space.
  const fixed = [5, 12, 9, 8, 6, 15, 18, 24].flatMap((volts, place) =>
    (
      [
        ['L78', '', 'to220', '۱٫۵ آمپر', 9],
        ['L79', 'منفی ', 'to220', '۱٫۵ آمپر', 12],
        ['78L', '', 'to92', '۱۰۰ میلی‌آمپر', 4],
        ['78M', '', 'dpak', '۵۰۰ میلی‌آمپر', 9],
      ] as const
    ).map(([series, sign, look, amps, price], step) =>
      plain(
        'voltage-regulators',
        `رگولاتور ${sign}${fa(volts)} ولت ${amps}`,
        `${series}${String(volts).padStart(2, '0')}${step < 2 ? 'CV' : ''}`,
        price * 1000,
        place + step * 5,
        {
          look: `${look} label=${series}${String(volts).padStart(2, '0')}`,
          specs: [
            ['ولتاژ خروجی', `${sign}${fa(volts)} ولت`],
            ['جریان', amps],
          ],
          aliases: alias,
        },
      ),
    ),
  );
  const low = ['3.3', '5.0', 'ADJ', '1.8', '2.5', '1.2', '1.5'].flatMap((volts, place) =>
    (
      [
        ['AMS1117', 'sot223', '۱ آمپر', 6],
        ['LD1117V', 'to220', '۸۰۰ میلی‌آمپر', 12],
        ['LM1085', 'to220', '۳ آمپر', 38],
        ['HT73', 'sot89', '۲۵۰ میلی‌آمپر', 5],
        ['XC6206P', 'sot23', '۲۰۰ میلی‌آمپر', 3],
      ] as const
    ).map(([series, look, amps, price], step) => {
      // "ADJ" must be tested first because Number("ADJ") is NaN. Voltages are strings so that
      // "5.0" keeps its zero in AMS1117-5.0, while the title and specs show the converted number
      // 5.
      const said = volts === 'ADJ' ? 'قابل تنظیم' : `${fa(Number(volts))} ولت`;
      return plain(
        'voltage-regulators',
        `رگولاتور کم‌افت ${said} ${amps}`,
        `${series}-${volts}`,
        price * 1000,
        place * 2 + step * 4,
        {
          look: `${look} label=${series.slice(-4)}`,
          specs: [
            ['ولتاژ خروجی', said],
            ['جریان', amps],
          ],
          aliases: [...alias, 'ldo'],
        },
      );
    }),
  );
  return [
    ...fixed,
    ...low,
    ...family(
      'voltage-regulators',
      'رگولاتور',
      'LM317T/14/قابل تنظیم مثبت; LM337T/18/قابل تنظیم منفی; LM2576T-ADJ/58/کاهندهٔ سوئیچینگ; LM2596T-5.0/48/کاهندهٔ سوئیچینگ ۵ ولت; LM350T/58/قابل تنظیم ۳ آمپر; LM2577T-ADJ/85/افزایندهٔ سوئیچینگ; XL4015E1/38/کاهندهٔ ۵ آمپر; LM338T/98/قابل تنظیم ۵ آمپر',
      to220,
      alias,
    ),
    ...family(
      'voltage-regulators',
      'کنترلر تغذیهٔ',
      'MC34063AP/12/سوئیچینگ; TL431CP/5/مرجع ولتاژ; UC3842AN/15/سوئیچینگ; LM2931/18/کم‌افت; ICL7660SCPA/58/ولتاژ منفی; TNY268PN/45/سوئیچینگ; VIPER22A/38/سوئیچینگ',
      dip8,
      alias,
    ),
  ];
}

export function logic(): Article[] {
  // The numbers stay strings because leading zeros must survive into part numbers such as
  // SN74HC00N.
  const numbers =
    '00 04 08 14 32 02 74 86 595 138 164 165 245 244 573 574 373 374 393 390 4017 4051 4053 4060 4066 125 126 132 151 153 157 161 163 174 175 193 20 21 27 30 42 47 48 85 90 93 107 112 123 139 147 148 154 155 166 173 190 191 192 194 221 240 241 257 259 273 280 283 299 365 367 377 541 540 590 594 597 670 688'.split(
      ' ',
    );
  const series = [
    ['HC', 12],
    ['HCT', 15],
    ['LS', 22],
  ] as const;
  // Three series times two packages give six articles for each number. `flat` is the map index, 0
  // for DIP and 1 for SOP, used both as a condition and in the position sum: 04 as HCT in SOP
  // becomes SN74HCT04D at 0.5 + 8 + 6 = 14.5. Here the package doesn't affect the price.
  const seventyFour = numbers.flatMap((number, place) =>
    series.flatMap(([letters, price], step) =>
      (['DIP', 'SOP'] as const).map((pack, flat) => {
        // The first matching test wins, so a number below 133 doesn't reach the pattern: 86 gives
        // 14, 245 gives 20, and 595 falls through to 16. Check a new number against this chain,
        // because the result goes into the title, look and package spec.
        const pins =
          Number(number) < 133 || Number(number) === 4066 || Number(number) === 164
            ? 14
            : /^(24[0-5]|37[347]|54[01]|57[34]|273|299|688)$/.test(number)
              ? 20
              : 16;
        const part = `SN74${letters}${number}${flat ? 'D' : 'N'}`;
        return plain(
          'logic-ics',
          `آی‌سی منطقی سری ۷۴ با بستهٔ ${pack}-${pins}`,
          part,
          price * 1000,
          place / 2 + step * 8 + flat * 6,
          {
            look: `${flat ? 'so' : 'dip'} ${pins} label=74${letters}${number}`,
            specs: [
              ['سری', `74${letters}`],
              ['بسته', `${pack}-${pins}`],
            ],
            aliases: [`74${number}`, `74${letters}${number}`.toLowerCase(), 'گیت'],
          },
        );
      }),
    ),
  );
  // `family` doesn't split at spaces, so they become semicolons. These rows carry no price and
  // take the default of 14 passed below: 14000 in DIP-16, and 13000 in SOP-16 after 12.6 is
  // rounded.
  const forty =
    'CD4017BE CD4026BE CD4060BE CD4051BE CD4066BE CD4011BE CD4001BE CD4013BE CD4093BE CD4040BE CD4069UBE CD4081BE CD4071BE CD4511BE CD4518BE CD4520BE CD4021BE CD4094BE CD4053BE CD4052BE CD4070BE CD4020BE CD4024BE CD4029BE CD4033BE CD4046BE CD4047BE CD4049UBE CD4050BE CD4068BE CD4072BE CD4073BE CD4075BE CD4082BE CD4098BE CD4510BE CD4516BE CD4538BE CD4543BE CD4555BE'.replaceAll(
      ' ',
      ';',
    );
  return [
    ...seventyFour,
    ...family('logic-ics', 'آی‌سی منطقی سری ۴۰۰۰', forty, dip16, ['گیت', 'سیموس', 'cmos'], { price: 14 }),
  ];
}

/**
 * Moving a row to another call changes more than its title: the package, part number suffix,
 * aliases and second price factor (0.8 for SOP-8, 0.9 for SOP-16) all come from the call.
 */
export function driversAndMemories(): Article[] {
  return [
    ...family(
      'driver-ics',
      'آی‌سی درایور',
      'ULN2003AN/12/هفت‌کاناله; L293D/45/موتور; ULN2803APG/22/هشت‌کاناله; MAX232CPE/28/سریال; PC817X4/9/اپتوکوپلر چهارتایی; TD62783APG/58/هشت‌کاناله',
      dip16,
      ['درایور'],
    ),
    ...family(
      'driver-ics',
      'اپتوکوپلر',
      'MOC3021/9/ترایاک; PC817/3/ترانزیستوری; 4N35/7/ترانزیستوری; MOC3041/12/ترایاک با عبور از صفر; 6N137/18/سریع; 4N25/7/ترانزیستوری; TLP521-1/8/ترانزیستوری; HCPL-3120/85/درایور IGBT; 6N138/22/دارلینگتون; TLP250/48/درایور ماسفت',
      dip8,
      ['اپتوکوپلر', 'اپتو', 'opto'],
    ),
    ...family(
      'driver-ics',
      'درایور',
      'IR2104/48/نیم‌پل; MAX485CPA/18/خط RS485; IR2110/58/نیم‌پل ماسفت; TC4427/65/ماسفت; SN75176BP/15/خط RS485; MCP2551/58/خط CAN; IR2153/45/خودنوسان',
      dip8,
      ['درایور'],
    ),
    ...family(
      'memory-ics',
      'آی‌سی',
      'NE555P/7/تایمر; AT24C02/5/حافظهٔ EEPROM دو کیلوبیت; W25Q64FV/28/حافظهٔ فلش ۶۴ مگابیت; AT24C256/18/حافظهٔ EEPROM; W25Q128JV/38/حافظهٔ فلش ۱۲۸ مگابیت; DS1307/28/ساعت; W25Q32/22/حافظهٔ فلش ۳۲ مگابیت; 93C46/7/حافظهٔ EEPROM; PCF8563/18/ساعت; AT24C512/32/حافظهٔ EEPROM; W25Q16/18/حافظهٔ فلش ۱۶ مگابیت; MCP3201/145/مبدل آنالوگ به دیجیتال; 23LC1024/185/حافظهٔ SRAM; NE556/14/تایمر دوتایی; AT93C66/9/حافظهٔ EEPROM',
      dip8,
      ['حافظه', 'تایمر'],
    ),
    ...family(
      'memory-ics',
      'آی‌سی',
      'DS3231SN/98/ساعت دقیق; MCP3008-I-P/185/مبدل آنالوگ هشت‌کاناله; MCP23017-E-SP/98/گسترش پایه; PCF8574P/45/گسترش پایه; ADC0808CCN/245/مبدل آنالوگ; DAC0808LCN/85/مبدل دیجیتال به آنالوگ; HT12E/22/انکودر ریموت; HT12D/22/دیکودر ریموت; MT8870DE/28/دیکودر DTMF; TDA7439/85/کنترل صدا; PT2262/15/انکودر ریموت; PT2272-M4/15/دیکودر ریموت',
      dip16,
      ['مبدل'],
    ),
  ];
}
