import type { BoardPin, PinoutText } from '../../domain/pinout-section.ts';
import type { IconName } from '../../toolkit/controls/icon-names.ts';

export type PinoutLanguage = 'fa' | 'en';

/** The language of the page; Persian for all but English ones. */
export function pinoutLanguage(): PinoutLanguage {
  return /^en\b/i.test(document.documentElement.lang) ? 'en' : 'fa';
}

/** The text in this language, or in the other one where there is none. */
export function inLanguage(text: PinoutText, language: PinoutLanguage): string {
  return text[language] || text[language === 'fa' ? 'en' : 'fa'];
}

const copy = {
  board: { fa: 'پین‌آوت برد', en: 'Board pinout' },
  source: { fa: 'منبع', en: 'Source' },
  rotate: { fa: 'چرخش ۹۰ درجه', en: 'Rotate 90 degrees' },
  table: { fa: 'نمای جدولی', en: 'Table view' },
  diagram: { fa: 'نمای چیدمان', en: 'Diagram view' },
  pin: { fa: 'پین', en: 'Pin' },
  details: { fa: 'مشخصات', en: 'Details' },
  aliases: { fa: 'نام‌های دیگر', en: 'Aliases' },
  nc: { fa: 'بدون اتصال', en: 'Not connected' },
  na: { fa: 'نامرتبط', en: 'Not applicable' },
  missing: { fa: 'محل بدون پین', en: 'Empty pin position' },
  warning: { fa: 'هشدار', en: 'Warning' },
  danger: { fa: 'خطر', en: 'Danger' },
  success: { fa: 'تأیید', en: 'Confirmed' },
  info: { fa: 'اطلاعات', en: 'Information' },
} as const satisfies Record<string, PinoutText>;

/** The pinout's own words, in the language of the page. */
export function pinoutWords(name: keyof typeof copy): string {
  return copy[name][pinoutLanguage()];
}

/** What stands on the pin. */
export function singleLineLabel({ state, designator }: BoardPin): string {
  switch (state) {
    case 'pin':
      return inOneLine(designator);
    case 'nc':
      return 'N/C';
    case 'na':
      return 'N/A';
    case 'missing':
      return '—';
  }
}

/** What stands beside the pin; empty when it would only say the same again. */
export function distinctPosition(pin: BoardPin): string {
  const position = inOneLine(pin.position);
  return position === singleLineLabel(pin) ? '' : position;
}

function inOneLine(text: string): string {
  return text.replace(/[\r\n]+/g, ' ');
}

/** How a screen reader calls the pin. */
export function spokenPin(pin: BoardPin): string {
  const name = pin.state === 'pin' ? pin.designator : singleLineLabel(pin);
  return [name, distinctPosition(pin)].filter((text) => text !== '').join(', ');
}

const icons: Readonly<Partial<Record<IconName, readonly string[]>>> = {
  'bolt-fill': ['bolt', 'power'],
  vertical_align_bottom: ['ground'],
  schedule: ['clock'],
  ads_click: ['select'],
  call_received: ['input', 'receive', 'arrow-down'],
  call_made: ['output', 'send', 'arrow-up'],
  restart_alt: ['reset'],
  light_mode: ['light', 'sun'],
  usb: ['usb'],
  waves: ['analog', 'wave'],
  notifications_active: ['interrupt'],
  swap_horiz: ['signal', 'data', 'io'],
  link_off: ['disconnect'],
  block: ['unavailable'],
};
const iconOfKeyword: ReadonlyMap<string, IconName> = new Map(
  (Object.keys(icons) as IconName[]).flatMap((icon) => icons[icon]?.map((keyword) => [keyword, icon]) ?? []),
);

export function pinIcon({ icon }: BoardPin): IconName | undefined {
  return iconOfKeyword.get(icon);
}

export type PinSeverity = 'warning' | 'danger' | 'success' | 'info';

/** How much the note of a pin is worth the shopper's attention. */
export function severityOf({ severity }: BoardPin): PinSeverity {
  return severity === 'warning' || severity === 'danger' || severity === 'success' ? severity : 'info';
}
