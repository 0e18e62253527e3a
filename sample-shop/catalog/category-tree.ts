/**
 * Turns an indented text outline into the shop's flat list of categories, and builds a category's
 * address from that list. The outline is parsed once, in a single pass, while the module loads,
 * and the resulting array is what the catalog and its pages read. Levels are linked by id alone: a
 * category holds its parent's id and no list of children, so going up means searching the array
 * for that id. Depth exists only in the outline's indentation and is not kept, which makes the
 * order and indentation of its lines part of the data.
 */
export interface ShopCategory {
  /**
   * Must be unique and not 0, because 0 as a parent means "none" and lookups by id take the first
   * match. Other code holds on to these numbers: `givenOut` in `catalog-pages.ts` fixes the
   * picture versions of 110, 131, 186 and 189, so renumbering one of them would also change its
   * picture's file name.
   */
  readonly id: number;
  /**
   * Lowercase Latin letters, digits and hyphens only, as the pattern in `readTree` demands. It
   * becomes a part of the address of this category and of all those below it, so a new slug moves
   * them too. The headings in the article lists use the same words, for example `# gas-sensors`.
   */
  readonly slug: string;
  /**
   * Goes out to clients unchanged in `categoryList`. It cannot contain a bar with a space on both
   * sides, since that ends the field in the outline.
   */
  readonly name: string;
  /** 0 at the top. */
  readonly parent: number;
  /** What its picture shows. */
  readonly look: string;
  /** Begins the description of every product in it. */
  readonly intro: string;
}

/** Depth by indentation: id, slug, name, picture, and for the lowest level a sentence about what stands in it. */
const tree = `
131 modules-development-board | برد و ماژول | pcb blue 69x54 rows=14 parts=usbb+qfp:MCU+jack
  185 development-boards | بردهای توسعه | pcb green 66x50 rows=14 parts=usb+qfp:ARM
    186 arduino-boards | برد آردوینو | pcb teal 69x54 rows=14 parts=usbb+dip:328P+jack | بردهای آردوینو کوتاه‌ترین راه از یک ایده تا مداری هستند که کار می‌کند: با کابل USB برنامه‌ریزی می‌شوند و نمونه‌برنامهٔ آمادهٔ فراوان دارند.
    187 esp-boards | برد ESP32 و ESP8266 | pcb black 55x28 rows=15 parts=can:ESP32+usb+button+button | این بردها وای‌فای را درون خود دارند و برای خانهٔ هوشمند، ثبت داده و کنترل از راه دور انتخاب اول هستند.
    188 stm32-boards | برد STM32 و ARM | pcb blue 53x22 rows=20 parts=usb+qfp:STM32+button | پردازنده‌های ۳۲ بیتی ARM سرعت و امکانات جانبی بیشتری از بردهای ۸ بیتی دارند و با قیمت مناسب، به کار صنعتی نزدیک‌ترند.
    189 raspberry-pi-boards | برد رزبری پای | pcb green 85x56 rows=20 parts=soc:PI+usba+usba+rj45 | رایانه‌ای به اندازهٔ کف دست که لینوکس اجرا می‌کند و پایه‌های ورودی و خروجی آزاد هم دارد.
    191 avr-fpga-boards | برد AVR و FPGA | pcb green 60x40 rows=16 parts=usb+qfp:FPGA+button | برای آموزش معماری پردازنده و طراحی مدار منطقی، با پایه‌های در دسترس و پروگرامر ساده.
    192 shields | شیلد و برد جانبی | pcb red 69x53 rows=14 parts=term:3+dip:DRV+term:3 | بدون سیم‌کشی روی برد اصلی می‌نشیند و یک توانایی تازه به آن اضافه می‌کند.
  132 wireless-modules | ماژول‌های ارتباطی | pcb blue 29x15 pins=GND,VCC,CE,CSN parts=qfn:RF+antenna
    168 wifi-bluetooth | وای‌فای و بلوتوث | pcb blue 37x16 pins=EN,VCC,GND,TXD,RXD parts=can:BT | برای وصل کردن مدار به گوشی یا شبکهٔ خانگی، با فرمان‌های سادهٔ سریال.
    169 rf-lora | رادیویی و LoRa | pcb green 36x21 pins=M0,M1,RXD,TXD parts=can:LORA+sma | برای جایی که وای‌فای نمی‌رسد: از چند ده متر تا چند کیلومتر، با مصرف کم.
    170 gsm-gps | GSM و GPS | pcb red 40x32 pins=VCC,GND,TXD,RXD parts=can:GSM+sim+sma | با سیم‌کارت یا ماهواره کار می‌کند و مدار را هر جا که باشد در دسترس نگه می‌دارد.
    171 rfid-nfc | RFID و NFC | pcb blue 60x40 pins=SDA,SCK,MOSI,MISO,IRQ,GND,RST,3V3 parts=coil | کارت و تگ را بدون تماس می‌خواند؛ برای کنترل تردد، حضور و غیاب و قفل هوشمند.
    172 wired-interfaces | مبدل سریال و شبکه | pcb red 36x17 pins=DTR,RX,TX,VCC,CTS,GND parts=usb+so:TTL | پلی میان میکروکنترلر و رایانه یا شبکهٔ سیمی.
  133 function-modules | ماژول‌های کاربردی | pcb blue 50x38 pins=VCC,GND,IN1,IN2 parts=relay+relay+term:3
    173 relay-modules | ماژول رله | pcb blue 50x38 pins=VCC,GND,IN1,IN2 parts=relay+relay+term:3 | با یک خروجی ضعیف میکروکنترلر، لامپ، پمپ یا موتور برق شهر را روشن و خاموش می‌کند.
    174 motor-drivers | درایور موتور | pcb red 43x43 pins=ENA,IN1,IN2,IN3,IN4,ENB parts=heatsink+term:2+term:3 | جریانی را که پایهٔ میکروکنترلر نمی‌تواند بدهد به موتور می‌رساند و سرعت و جهت را کنترل می‌کند.
    175 dc-converters | مبدل ولتاژ DC | pcb blue 43x21 parts=ecap+toroid+pot+ecap | ولتاژ باتری یا آداپتور را به ولتاژ مدار می‌رساند، با گرمای کم و بازده بالا.
    176 audio-modules | ماژول صوتی | pcb red 40x30 pins=L,G,R parts=so:AMP+ecap+pot | پخش پیام و موسیقی، یا تقویت صدا برای بلندگوی کوچک.
    179 memory-clock | حافظه و ساعت | pcb blue 38x22 pins=32K,SQW,SCL,SDA,VCC,GND parts=coin+so:RTC | داده و زمان را هنگام قطع برق هم نگه می‌دارد.
146 sensors | سنسور | pcb blue 45x20 pins=VCC,TRIG,ECHO,GND parts=eyes
  148 environment-sensors | سنسور محیطی | pcb blue 28x15 pins=VCC,OUT,GND parts=dht
    153 temperature-humidity-sensors | دما و رطوبت | pcb blue 28x15 pins=VCC,OUT,GND parts=dht | برای گلخانه، سردخانه، دستگاه جوجه‌کشی و هر جا که دما یا رطوبت باید دیده و کنترل شود.
    154 gas-sensors | گاز و کیفیت هوا | pcb blue 32x20 pins=VCC,GND,DO,AO parts=gas+pot | نشت گاز یا آلودگی هوا را به ولتاژ یا عدد تبدیل می‌کند. پیش از اندازه‌گیری چند دقیقه زمان برای گرم شدن لازم دارد.
    156 pressure-sensors | فشار و ارتفاع | pcb purple 16x12 pins=VIN,GND,SCL,SDA parts=metal | فشار هوا را با دقتی اندازه می‌گیرد که اختلاف ارتفاع یک طبقه هم دیده می‌شود.
    157 light-sensors | نور، رنگ و شعله | pcb blue 32x14 pins=VCC,GND,DO,AO parts=ldr+pot | روشنایی محیط، رنگ اجسام یا شعلهٔ آتش را برای مدار قابل فهم می‌کند.
  165 motion-sensors | سنسور حرکت و موقعیت | pcb blue 21x16 pins=VCC,GND,SCL,SDA parts=qfn:IMU
    180 imu-sensors | شتاب‌سنج و ژیروسکوپ | pcb blue 21x16 pins=VCC,GND,SCL,SDA,XDA,XCL,AD0,INT parts=qfn:IMU | شیب، چرخش و ضربه را اندازه می‌گیرد؛ پایهٔ کار پهپاد، ربات تعادلی و گام‌شمار.
    181 distance-sensors | فاصله‌سنج | pcb blue 45x20 pins=VCC,TRIG,ECHO,GND parts=eyes | بدون تماس می‌گوید مانع یا سطح مایع در چه فاصله‌ای است.
    183 presence-sensors | حضور و لرزش | pcb green 32x24 pins=VCC,OUT,GND parts=dome | ورود آدم یا تکان خوردن دستگاه را خبر می‌دهد؛ برای دزدگیر و روشنایی خودکار.
    184 hall-encoder-sensors | اثر هال و انکودر | pcb black 26x19 pins=CLK,DT,SW,VCC,GND parts=knob | چرخش و مکان را بدون فرسودگی می‌شمارد.
  193 measurement-sensors | سنسور اندازه‌گیری | pcb blue 31x13 pins=VCC,OUT,GND parts=so:ACS+term:2
    194 current-sensors | جریان و ولتاژ | pcb blue 31x13 pins=VCC,OUT,GND parts=so:ACS+term:2 | مصرف دستگاه را اندازه می‌گیرد تا از بار بیش از اندازه یا باتری خالی باخبر شوید.
    195 weight-sensors | وزن و نیرو | loadcell | با پل مقاومتی، نیروی چند گرم تا صدها کیلوگرم را می‌سنجد.
    198 liquid-soil-sensors | آب و خاک | soil | برای آبیاری خودکار، مخزن و آکواریوم.
    199 biometric-sensors | زیستی و اثر انگشت | finger black | ضربان قلب یا اثر انگشت را می‌خواند.
110 displays-modules | نمایشگر | lcd blue 80x36 rows=2 cols=16
  128 lcd-oled-displays | LCD و OLED | oled 27x27
    200 character-lcd | LCD کاراکتری | lcd green 80x36 rows=2 cols=16 | ساده‌ترین راه برای نشان دادن چند عدد و پیام، حتی زیر نور روز.
    300 oled-displays | نمایشگر OLED | oled 27x27 | تصویر تیز با کنتراست بالا و مصرف کم، بدون نور پس‌زمینه.
    301 tft-displays | نمایشگر TFT و لمسی | tft 70x50 | تصویر رنگی برای منو، نمودار و دکمه‌های لمسی.
  129 led-displays | نمایشگر LED | segment 50x19 digits=4
    319 seven-segment | سون‌سگمنت | segment 50x19 digits=4 | عددی که از آن طرف اتاق هم خوانده می‌شود.
    320 dot-matrix | ماتریسی | matrix 32x32 | برای متن روان و شکل‌های ساده.
325 electronic-components | قطعات الکترونیک | dip 16 label=IC
  326 passive-components | قطعات غیرفعال | resistor 4.7k
    466 through-hole-resistors | مقاومت پایه‌دار | resistor 10k | مقاومت استاندارد برای بردبورد و برد سوراخ‌دار.
    465 smd-resistors | مقاومت SMD | chipr 103 | برای مونتاژ سطحی؛ در نوار بریده و رول کامل.
    467 potentiometers | پتانسیومتر و ولوم | pot blue | برای تنظیم دستی صدا، نور، سرعت یا ولتاژ مرجع.
    468 ceramic-capacitors | خازن سرامیکی و فیلم | disc 104 | برای حذف نویز کنار هر آی‌سی و ساخت فیلتر و نوسان‌ساز.
    469 electrolytic-capacitors | خازن الکترولیتی | ecap 10x17 label=470uF | ظرفیت زیاد برای صاف کردن تغذیه. به قطب منفی (نوار روی بدنه) توجه کنید.
    470 inductors | سلف و فریت | toroid 20 | برای مبدل‌های سوئیچینگ و حذف نویز فرکانس بالا.
    471 crystals | کریستال و اسیلاتور | crystal 16.000 | ساعت دقیق میکروکنترلر و مدارهای رادیویی.
    472 circuit-protection | فیوز و حفاظت | fuse 20 | پیش از آنکه مدار گران بسوزد، این قطعهٔ ارزان می‌سوزد.
  444 semiconductors | نیمه‌هادی | to220 label=IRFZ44N
    473 diodes | دیود و زنر | diode 1N4007 | یک‌سوسازی، محافظت از پلاریتهٔ اشتباه و ساخت ولتاژ مرجع.
    474 transistors | ترانزیستور | to92 label=BC547 | کلید و تقویت‌کننده برای جریان‌های کم و متوسط.
    475 mosfets | ماسفت و IGBT | to220 label=IRF540 | کلید سریع با تلفات کم برای موتور، نوار LED و منبع تغذیه.
    476 leds | LED | led red 5 | از نشانگر سادهٔ روی پنل تا نورپردازی.
  451 integrated-circuits | آی‌سی | dip 8 label=NE555
    477 microcontrollers | میکروکنترلر | qfp 32 label=ATMEGA | مغز مدار شما؛ حافظه، تایمر و مبدل آنالوگ در یک تراشه.
    478 amplifier-ics | تقویت‌کننده و مقایسه‌گر | dip 8 label=LM358 | سیگنال ضعیف سنسور را به اندازه‌ای می‌رساند که خواندنی باشد.
    479 voltage-regulators | رگولاتور ولتاژ | to220 label=L7805 | ولتاژ ثابت و بی‌نوسان برای مدار، حتی وقتی ورودی بالا و پایین می‌رود.
    480 logic-ics | آی‌سی منطقی | dip 14 label=74HC00 | گیت، شمارنده و شیفت‌رجیستر برای مدارهای دیجیتال.
    481 driver-ics | درایور و اپتوکوپلر | dip 16 label=ULN2003 | میان بخش ضعیف و بخش قدرت مدار می‌نشیند.
    482 memory-ics | حافظه و تایمر | so 8 label=24C256 | نگه‌داری تنظیمات و داده پس از قطع برق.
483 cables-connectors | کابل و اتصالات | dupont 10
  484 connectors | کانکتور | terminal green 3
    485 pin-headers | پین هدر | header 10 | برای جدا و وصل کردن آسان بردها و سیم‌ها.
    486 jst-connectors | کانکتور JST و مخابراتی | jst 4 | اتصال مطمئن سیم به برد که وارونه وصل نمی‌شود.
    487 terminal-blocks | ترمینال پیچی | terminal green 3 | سیم را بدون لحیم، محکم به برد وصل می‌کند.
    488 power-data-connectors | کانکتور تغذیه و داده | plug | از جک آداپتور تا سوکت شبکه.
  489 wires-cables | سیم و کابل | wire red
    490 jumper-wires | سیم جامپر | dupont 10 | اتصال سریع روی بردبورد، بدون لحیم.
    491 hookup-wires | سیم افشان و سیلیکونی | wire red | سیم نرم برای سیم‌کشی داخل دستگاه.
    492 usb-data-cables | کابل USB و داده | cable black | برای برنامه‌ریزی، تغذیه و انتقال داده.
    493 heat-shrink | وارنیش حرارتی | tube black | عایق‌کاری تمیز محل لحیم با کمی حرارت.
  494 switches-relays | کلید و رله | relay 5V
    495 switches | کلید و شستی | switch red | از شستی کوچک روی برد تا کلید روی پنل.
    496 relays | رله | relay 5V | جدا کردن کامل مدار فرمان از مدار قدرت.
497 power | منبع تغذیه | smps 110x78 label=12V
  498 batteries-chargers | باتری و شارژر | battery green 18650
    499 batteries | باتری | battery green 18650 | توان قابل حمل برای مدار شما.
    500 chargers-bms | شارژر و مدار محافظ | pcb blue 28x17 parts=usb+so:4056 | شارژ درست، عمر باتری لیتیومی را چند برابر می‌کند.
    501 battery-holders | جاباتری | holder 2 | تعویض باتری بدون لحیم‌کاری.
  502 power-supplies | آداپتور و منبع | adapter
    503 adapters | آداپتور | adapter | تغذیهٔ آماده و ایمن از برق شهر.
    539 switching-supplies | منبع سوئیچینگ | smps 110x78 label=24V | تغذیهٔ دائم برای نوار LED، موتور و تابلو.
540 tools | ابزار | iron blue
  550 soldering | لحیم‌کاری | iron blue
    551 soldering-irons | هویه و هیتر | iron blue | لحیم تمیز از دمای درست شروع می‌شود.
    552 solder-supplies | قلع و مواد مصرفی | solder | سیم قلع، روغن و وسایلی که همیشه یکی از آنها تمام شده است.
  601 measuring-tools | اندازه‌گیری | multimeter yellow
    602 multimeters | مولتی‌متر و تستر | multimeter yellow | نخستین ابزاری که هر میز کار لازم دارد.
    603 oscilloscopes | اسیلوسکوپ و آنالایزر | scope | سیگنالی را نشان می‌دهد که مولتی‌متر نمی‌بیند.
  610 workbench | میز کار | breadboard 830
    611 hand-tools | ابزار دستی | cutter red | ابزار ظریف برای کار با قطعات کوچک.
    612 breadboards | بردبورد و فیبر | breadboard 830 | ساخت نمونهٔ اول، پیش از سفارش برد چاپی.
620 robotics-mechanics | رباتیک و مکانیک | motor yellow
  621 motors | موتور | stepper
    622 dc-motors | موتور DC و گیربکس | motor yellow | برای چرخ ربات، پمپ و در بازکن.
    623 servo-motors | سروو موتور | servo blue | زاویه‌ای را که می‌خواهید می‌گیرد و نگه می‌دارد.
    624 stepper-motors | استپر موتور | stepper | حرکت دقیق پله‌به‌پله برای CNC و پرینتر سه‌بعدی.
  625 mechanics | قطعات مکانیکی | spacer brass
    626 wheels-chassis | چرخ و شاسی | wheel yellow | بدنهٔ آماده برای نخستین ربات.
    627 spacers-screws | پیچ و اسپیسر | spacer brass | برد را محکم و دور از بدنهٔ فلزی نگه می‌دارد.
    628 enclosures | جعبه و قاب | box grey | ظاهری تمیز و ایمن برای دستگاه تمام‌شده.
    629 fans-heatsinks | فن و هیت‌سینک | fan | گرما را از قطعهٔ قدرت دور می‌کند.
`;

/** Every category, parents before their children. */
export const categories: readonly ShopCategory[] = readTree(tree);

/** Its address in the shop: the slugs from the top down. */
export function categoryPath(category: ShopCategory): string {
  // Collected from the bottom up but kept in top-down order by adding each slug at the front. For
  // 153 the steps are 153, 148, 146, which gives
  // `/product-category/sensors/environment-sensors/temperature-humidity-sensors/`.
  const slugs: string[] = [];
  // There is no step expression because the body itself moves `step` to the parent. The loop ends
  // when the lookup finds nothing, which is what happens after a top category: its parent is 0,
  // and no category has that id. Giving a category the id 0 would break this ending.
  for (let step: ShopCategory | undefined = category; step; ) {
    slugs.unshift(step.slug);
    // Taken out before `step` is assigned again. Inside the callback below, TypeScript would no
    // longer know that `step` is defined, as it is a variable that changes.
    const parent: number = step.parent;
    // A linear search for each level; with three levels in the outline that is at most three
    // passes over a short list. It reads the module's finished array, so this function cannot be
    // called while `readTree` is still building it.
    step = categories.find(({ id }) => id === parent);
  }
  // The slugs go in without escaping, which works because the outline's pattern admits no
  // character that has a special meaning in an address. The result starts and ends with a slash
  // and has no host.
  return `/product-category/${slugs.join('/')}/`;
}

/**
 * Being a function declaration, it can be called from `categories` above its own place. The
 * outline is a `const`, however, and must stay above that call, or loading the module would throw.
 */
function readTree(text: string): ShopCategory[] {
  const found: ShopCategory[] = [];
  // The last id seen at each depth, so `chain[depth - 1]` is the parent of the current line.
  // Deeper entries are left in place when the outline goes back up. That does no harm as long as
  // depth grows by one level at a time: 132 replaces 185 at depth 1 before 168 reads it as its
  // parent.
  const chain: number[] = [];
  for (const line of text.split('\n')) {
    // The groups are indentation, id, slug and the remaining text. Only spaces count as
    // indentation; a line indented with a tab does not match.
    const match = /^( *)([0-9]+) ([a-z0-9-]+) \| (.*)$/.exec(line);
    // Passes over the empty first and last lines of the template. A mistyped line is dropped just
    // as quietly, and its children then get whichever id `chain` still holds for that depth, so
    // check the list after editing the outline.
    if (!match) continue;
    // All four groups take part in every match, so these defaults serve the types only; the
    // indentation may still be an empty string.
    const [, indent = '', id = '', slug = '', rest = ''] = match;
    // Here the default for the intro does matter: upper levels such as 131 and 185 have just a
    // name and a picture, and get an empty intro. Anything after a third field would be lost.
    const [name = '', look = '', intro = ''] = rest.split(' | ');
    // Two spaces make one level: four spaces before 186 give depth 2. An odd number would give a
    // fraction, for which `chain` normally has no parent, and the category would land at the top.
    const depth = indent.length / 2;
    // Set for the lowest level as well, though nothing reads it there, so that a level can be
    // added below without touching the code.
    chain[depth] = Number(id);
    // For 186 at depth 2 the parent is `chain[1]`, which is 185. Should no id be known one level
    // up, the parent becomes 0 instead of an error.
    found.push({
      id: Number(id),
      slug,
      name,
      parent: depth === 0 ? 0 : (chain[depth - 1] ?? 0),
      look,
      intro,
    });
  }
  // In the order of the lines, not of the ids: 466 comes before 465, and 146 before 110.
  // `categoryList` and the tree snapshot pass this order on to clients.
  return found;
}
