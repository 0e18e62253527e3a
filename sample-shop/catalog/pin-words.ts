/** What a pin name on a board usually means. */
export interface PinWords {
  readonly icon: string;
  /**
   * Hex colour with its leading '#', taken from the six constants below; pinJson passes it on
   * unchanged as color_hex.
   */
  readonly color: string;
  readonly fa: string;
  readonly en: string;
  /** A note worth reading before connecting it. */
  readonly note?: {
    /**
     * 'danger' marks a connection that can destroy the board. A pin without a note gets an empty
     * severity in pinJson.
     */
    readonly severity: 'info' | 'success' | 'warning' | 'danger';
    readonly fa: string;
    readonly en: string;
  };
  /**
   * Expected range in the given unit. A fixed supply has equal ends, such as 5 to 5 V, while the
   * input before the regulator spans 7 to 12 V; a module supply such as VCC carries no range.
   */
  readonly value?: { readonly min: number; readonly max: number; readonly unit: string };
}

const power = '#c8372d';
const ground = '#3a3f45';
/**
 * Also the colour of the fallback in pinWords.
 */
const bus = '#2f6fb7';
const digital = '#2e8b57';
const analog = '#8a4fb0';
const control = '#b8860b';

/**
 * The first matching row wins, so narrow rows must stand above broad ones: D13, GPIO2, PC13 and
 * GP25 fit both the board LED row and the general digital row at the end, and would lose their LED
 * note if the two changed places. The patterns are anchored and case-sensitive, so SDA1 fits none
 * of them. They carry no g flag, which would make test() remember a position between calls.
 */
const rules: readonly (readonly [pattern: RegExp, words: PinWords])[] = [
  [/^(GND|G|DC-|-)$/, { icon: 'ground', color: ground, fa: 'زمین مدار', en: 'Ground' }],
  [
    /^(VIN|VMOT|VSYS|V\+|12V)$/,
    {
      icon: 'bolt',
      color: power,
      fa: 'ورودی تغذیه پیش از رگولاتور',
      en: 'Supply input before the regulator',
      value: { min: 7, max: 12, unit: 'V' },
      note: {
        severity: 'danger',
        fa: 'ولتاژ بالاتر از ۱۲ ولت برد را می‌سوزاند.',
        en: 'More than 12 V destroys the board.',
      },
    },
  ],
  [
    /^(5V|VBUS|\+5V|VU)$/,
    { icon: 'bolt', color: power, fa: 'تغذیهٔ ۵ ولت', en: '5 V supply', value: { min: 5, max: 5, unit: 'V' } },
  ],
  [
    /^(3V3|3\.3V|3VO|LV)$/,
    {
      icon: 'power',
      color: power,
      fa: 'تغذیهٔ ۳٫۳ ولت',
      en: '3.3 V supply',
      value: { min: 3.3, max: 3.3, unit: 'V' },
      note: {
        severity: 'warning',
        fa: 'به این پایه ۵ ولت وصل نکنید.',
        en: 'Do not connect 5 V to this pin.',
      },
    },
  ],
  [/^(VCC|VDD|VD|V|\+|DC\+)$/, { icon: 'bolt', color: power, fa: 'تغذیهٔ ماژول', en: 'Module supply' }],
  [
    /^(RESET|RST|EN|NRST|BRK|PWK)$/,
    { icon: 'reset', color: control, fa: 'بازنشانی یا فعال‌سازی', en: 'Reset or enable' },
  ],
  [/^(SCL|SCK|CLK|SQW|32K|BCLK|SC)$/, { icon: 'clock', color: bus, fa: 'ساعت گذرگاه', en: 'Bus clock' }],
  [/^(SDA|DIO|DAT|DATA|DT|DIN|SD)$/, { icon: 'data', color: bus, fa: 'دادهٔ گذرگاه', en: 'Bus data' }],
  [/^(MOSI|SI|COPI)$/, { icon: 'input', color: bus, fa: 'دادهٔ ورودی SPI', en: 'SPI data in' }],
  [/^(MISO|SO|CIPO)$/, { icon: 'output', color: bus, fa: 'دادهٔ خروجی SPI', en: 'SPI data out' }],
  [/^(CS|CSN|SS|NCS|CSB|CE|ST)$/, { icon: 'select', color: control, fa: 'انتخاب تراشه', en: 'Chip select' }],
  [/^(TX|TXD|TX0|TO)$/, { icon: 'send', color: digital, fa: 'ارسال سریال', en: 'Serial transmit' }],
  [/^(RX|RXD|RX0|DI)$/, { icon: 'receive', color: digital, fa: 'دریافت سریال', en: 'Serial receive' }],
  [/^(INT[12]?|IRQ|DRDY|ALRT?|INTR)$/, { icon: 'interrupt', color: control, fa: 'وقفه', en: 'Interrupt' }],
  [
    /^(A[0-9]+|AO|VP|VN|ADC[0-9]?|AOUT|VRX|VRY)$/,
    { icon: 'analog', color: analog, fa: 'آنالوگ', en: 'Analog' },
  ],
  [
    /^(TRIG|ECHO|OUT|DO|IN[0-9]?|SIG|S|IO)$/,
    { icon: 'signal', color: digital, fa: 'سیگنال اصلی', en: 'Main signal' },
  ],
  [
    /^(AREF|IOREF|VREF)$/,
    {
      icon: 'analog',
      color: control,
      fa: 'ولتاژ مرجع',
      en: 'Reference voltage',
      note: {
        severity: 'info',
        fa: 'تنها هنگام استفاده از مرجع بیرونی وصل شود.',
        en: 'Connect only with an external reference.',
      },
    },
  ],
  [
    /^(D13|LED|GPIO2|PC13|GP25)$/,
    {
      icon: 'light',
      color: digital,
      fa: 'ورودی و خروجی دیجیتال، وصل به LED برد',
      en: 'Digital pin with the board LED',
      note: {
        severity: 'success',
        fa: 'برای آزمایش نخست برد مناسب است.',
        en: 'Handy for a first test of the board.',
      },
    },
  ],
  [/^(D\+|D-|USB)$/, { icon: 'usb', color: bus, fa: 'دادهٔ USB', en: 'USB data' }],
  [
    /^(D[0-9]+|GPIO[0-9]+|GP[0-9]+|P[A-C]?[0-9]+|IO[0-9]+)$/,
    { icon: 'io', color: digital, fa: 'ورودی و خروجی دیجیتال', en: 'Digital input and output' },
  ],
];

/**
 * Finds the words for one bare name, without "/" and aliases. The answer is never undefined: a
 * name that no row knows, such as T9, becomes a general control pin.
 */
export function pinWords(name: string): PinWords {
  // A match returns the object of the table itself, not a copy, so callers must leave it
  // unchanged.
  return (
    rules.find(([pattern]) => pattern.test(name))?.[1] ?? {
      icon: 'signal',
      color: bus,
      fa: 'پایهٔ کنترلی',
      en: 'Control pin',
    }
  );
}
