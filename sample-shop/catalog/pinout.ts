/*
 * Turns a compact text of pin names into the JSON of a pin diagram. The text comes from the board
 * table or, for a module, from the pins option in the look of its article; both take the same path
 * through diagramOf, which reads it line by line, section, which lays the names out on a grid, and
 * pinJson, which adds colour, icon and words from pinWords. Finished diagrams are kept per
 * article, and pinoutOf adds the product ids afterwards, so a family and its models share one
 * diagram.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { isJsonObject, type JsonObject } from '../../app/base/json.ts';
import { readLook } from '../media/look.ts';
import type { Article } from './articles/article.ts';
import { hexDigest } from './photos.ts';
import { pinWords } from './pin-words.ts';
import type { ShopProduct } from './shop-product.ts';

/**
 * Pinouts of whole boards. "= id, Persian name, English name" opens a group; every other line is a section:
 * id | Persian name | English name | columns | pins, row after row. A pin is its name, with other names
 * after "/"; "nc", "na" and "missing" are the places without one.
 */
const boards: Readonly<Record<string, string>> = {
  uno: `
= headers | پایه‌های کنار برد | Side headers
power | تغذیه | Power | 1 | nc IOREF RESET 3V3 5V GND GND VIN
analog | ورودی آنالوگ | Analog inputs | 1 | A0 A1 A2 A3 A4/SDA A5/SCL
digital-high | دیجیتال ۸ تا ۱۳ | Digital 8 to 13 | 1 | SCL/A5 SDA/A4 AREF GND D13/SCK D12/MISO D11/MOSI D10/SS D9 D8
digital-low | دیجیتال ۰ تا ۷ | Digital 0 to 7 | 1 | D7 D6 D5 D4 D3/INT1 D2/INT0 D1/TX D0/RX
= programming | پایه‌های برنامه‌ریزی | Programming headers
icsp | کانکتور ICSP | ICSP header | 2 | MISO 5V SCK MOSI RESET GND
icsp-usb | کانکتور ICSP مبدل USB | USB chip header | 2 | missing na SCK MOSI RESET GND`,
  nano: `
= headers | پایه‌های کنار برد | Side headers
left | سمت چپ | Left side | 1 | D1/TX D0/RX RESET GND D2/INT0 D3/INT1 D4 D5 D6 D7 D8 D9 D10/SS D11/MOSI D12/MISO
right | سمت راست | Right side | 1 | VIN GND RESET 5V A7 A6 A5/SCL A4/SDA A3 A2 A1 A0 AREF 3V3 D13/SCK`,
  esp32: `
= headers | پایه‌های کنار برد | Side headers
left | سمت چپ | Left side | 1 | EN GPIO36/VP GPIO39/VN GPIO34 GPIO35 GPIO32/T9 GPIO33/T8 GPIO25/DAC1 GPIO26/DAC2 GPIO27/T7 GPIO14/T6 GPIO12/T5 GPIO13/T4 GND VIN
right | سمت راست | Right side | 1 | GPIO23/MOSI GPIO22/SCL GPIO1/TX0 GPIO3/RX0 GPIO21/SDA GPIO19/MISO GPIO18/SCK GPIO5/SS GPIO17/TX2 GPIO16/RX2 GPIO4/T0 GPIO2/T2 GPIO15/T3 GND 3V3`,
  nodemcu: `
= headers | پایه‌های کنار برد | Side headers
left | سمت چپ | Left side | 1 | A0 nc nc GPIO10/SD3 GPIO9/SD2 MOSI/SD1 CS/CMD MISO/SD0 SCK/CLK GND 3V3 EN RST GND VIN
right | سمت راست | Right side | 1 | GPIO16/D0 GPIO5/D1 GPIO4/D2 GPIO0/D3 GPIO2/D4 3V3 GND GPIO14/D5 GPIO12/D6 GPIO13/D7 GPIO15/D8 RX/GPIO3 TX/GPIO1 GND 3V3`,
  bluepill: `
= headers | پایه‌های کنار برد | Side headers
left | سمت چپ | Left side | 1 | PB12/SS2 PB13/SCK2 PB14/MISO2 PB15/MOSI2 PA8 PA9/TX1 PA10/RX1 PA11/D- PA12/D+ PA15 PB3 PB4 PB5 PB6/SCL1 PB7/SDA1 PB8 PB9 5V GND 3V3
right | سمت راست | Right side | 1 | GND GND 3V3 RESET PB11/RX3 PB10/TX3 PB1 PB0 PA7/MOSI1 PA6/MISO1 PA5/SCK1 PA4/SS1 PA3/RX2 PA2/TX2 PA1 PA0 PC15 PC14 PC13 VREF
= programming | پایه‌های برنامه‌ریزی | Programming headers
swd | کانکتور SWD | SWD header | 4 | 3V3 DIO/SWDIO CLK/SWCLK GND`,
  pico: `
= headers | پایه‌های کنار برد | Side headers
left | سمت چپ | Left side | 1 | GP0/TX0 GP1/RX0 GND GP2/SDA1 GP3/SCL1 GP4/SDA0 GP5/SCL0 GND GP6 GP7 GP8/TX1 GP9/RX1 GND GP10/SCK1 GP11/MOSI1 GP12/MISO1 GP13/SS1 GND GP14 GP15
right | سمت راست | Right side | 1 | VBUS VSYS GND EN 3V3 VREF GP28/ADC2 GND GP27/ADC1 GP26/ADC0 RST GP22 GND GP21 GP20 GP19/MOSI0 GP18/SCK0 GND GP17/SS0 GP16/MISO0`,
  rpi: `
= headers | پایه‌های کنار برد | Side headers
gpio | پایه‌های GPIO | GPIO header | 2 | 3V3 5V GPIO2/SDA 5V GPIO3/SCL GND GPIO4 GPIO14/TX GND GPIO15/RX GPIO17 GPIO18 GPIO27 GND GPIO22 GPIO23 3V3 GPIO24 GPIO10/MOSI GND GPIO9/MISO GPIO25 GPIO11/SCK GPIO8/CE0 GND GPIO7/CE1 na na GPIO5 GND GPIO6 GPIO12 GPIO13 GND GPIO19 GPIO16 GPIO26 GPIO20 GND GPIO21`,
};

/**
 * Keyed by the article object itself. Null records that an article has no diagram, while undefined
 * means it was not looked at yet, so articles without pins are not parsed again. A change to an
 * article after its first lookup is not noticed.
 */
const known = new WeakMap<Article, JsonObject | null>();

/** The pin diagram of a product (or of its model with this id), when it has pins worth a diagram. */
export function pinoutOf(product: ShopProduct, id = product.id): JsonObject | undefined {
  let diagram = known.get(product.article);
  if (diagram === undefined) {
    diagram = diagramOf(product.article) ?? null;
    known.set(product.article, diagram);
  }
  // The ids go into a shallow copy, as the kept diagram serves every model of the family. Groups
  // and sections are still shared between the copies and must not be changed by callers. For a
  // model, product_id is its own id and source_product_id that of its family.
  return diagram ? { ...diagram, product_id: id, source_product_id: product.id } : undefined;
}

function diagramOf(article: Article): JsonObject | undefined {
  const pins = readLook(article.look).options.get('pins');
  // A known board wins over the pins option. Pins such as "VCC,GND,OUT" become one line in the
  // board format with 3 columns, hence a single row, and without a group.
  const text =
    boards[article.pinout ?? ''] ??
    (pins && `main | پایه‌های ماژول | Module pins | ${pins.split(',').length} | ${pins.replaceAll(',', ' ')}`);
  if (!text) return undefined;
  const groups: JsonObject[] = [];
  const sections: JsonObject[] = [];
  // Each board text begins with a line break, so the empty first line has to be dropped.
  for (const line of text.split('\n').filter(Boolean)) {
    const [first = '', fa = '', en = '', columns = '', names = ''] = line.split(' | ');
    const name = { fa, en };
    // Cuts off the "= " mark and keeps the id.
    if (first.startsWith('= ')) groups.push({ id: first.slice(2), parent_id: '', name, function: noText });
    else sections.push(section(first, groups.at(-1), name, Number(columns), names.split(' ')));
  }
  // The revision is derived from the text, so it stays the same until the names or the layout
  // change.
  return {
    schema_version: 1,
    revision: hexDigest('pinout', text).slice(0, 32),
    source: { label: 'راهنمای فنی فروشگاه', url: `https://${buildSettings.storeHost}/our-contacts/` },
    groups,
    sections,
  };
}

const noText = { fa: '', en: '' };

/**
 * Fills the grid row by row. The number of columns must be at least 1, since rows and places are
 * divided by it.
 */
function section(
  id: string,
  group: JsonObject | undefined,
  name: JsonObject,
  columns: number,
  names: string[],
): JsonObject {
  // The ICSP header has 6 names in 2 columns, so 3 rows. Its fourth name, MOSI, has place 3: row
  // 1, column 1, both counted from 0, but position "4" and id "icsp-4", counted from 1.
  return {
    id,
    group_id: isJsonObject(group) ? (group.id ?? '') : '',
    name,
    function: noText,
    rows: Math.ceil(names.length / columns),
    columns,
    rotation: 0,
    pins: names.map((pin, place) => ({
      row: Math.floor(place / columns),
      column: place % columns,
      position: String(place + 1),
      ...pinJson(pin, `${id}-${place + 1}`),
    })),
  };
}

function pinJson(text: string, id: string): JsonObject {
  // A place without a pin still yields an entry with all text fields present but empty, so the
  // pins after it keep their row, column and number.
  if (text === 'nc' || text === 'na' || text === 'missing') {
    const icon = text === 'nc' ? 'disconnect' : text === 'na' ? 'unavailable' : '';
    return {
      id,
      designator: '',
      color_hex: '',
      icon,
      state: text,
      description: noText,
      note: noText,
      aliases: [],
      functions: [],
    };
  }
  const [designator = '', ...aliases] = text.split('/');
  // Colour, icon and note follow the first name alone: A4/SDA is shown as analog, and its bus role
  // appears only under functions.
  const words = pinWords(designator);
  return {
    id,
    designator,
    color_hex: words.color,
    icon: words.icon,
    description: { fa: words.fa, en: words.en },
    note: words.note ? { fa: words.note.fa, en: words.note.en } : noText,
    severity: words.note?.severity ?? '',
    ...(words.value && { value: { ...words.value } }),
    aliases,
    functions: aliases.map((alias) => {
      // Drops a single digit from 0 to 3 after a capital letter, the number of a port: TX2 is
      // looked up as TX and SDA1 as SDA. The label keeps the full alias, as in "Serial transmit
      // (TX2)".
      const other = pinWords(alias.replace(/(?<=[A-Z])[0-3]$/, ''));
      return { fa: `${other.fa} (${alias})`, en: `${other.en} (${alias})` };
    }),
    state: 'pin',
  };
}
