// Made when first used and kept for good, like the number formats. Persian dates are those of the solar Hijri calendar.
let date: Intl.DateTimeFormat | undefined;
let time: Intl.DateTimeFormat | undefined;

/** The phone's local day: «۱ فروردین ۱۴۰۵». */
export function persianDate(milliseconds: number): string {
  date ??= new Intl.DateTimeFormat('fa', { dateStyle: 'medium' });
  return date.format(milliseconds);
}

/** The phone's local time: «۱۸:۳۵». */
export function persianTime(milliseconds: number): string {
  time ??= new Intl.DateTimeFormat('fa', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
  return time.format(milliseconds);
}

/** «۱ فروردین ۱۴۰۵، ۱۸:۳۵» */
export function persianDateTime(milliseconds: number): string {
  return `${persianDate(milliseconds)}، ${persianTime(milliseconds)}`;
}
