// Kept for good, like the number formats. Persian dates are those of the solar Hijri calendar.
const date = new Intl.DateTimeFormat('fa', { dateStyle: 'medium' });
const time = new Intl.DateTimeFormat('fa', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });

/** The phone's local day: «۱ فروردین ۱۴۰۵». */
export function persianDate(milliseconds: number): string {
  return date.format(milliseconds);
}

/** The phone's local time: «۱۸:۳۵». */
export function persianTime(milliseconds: number): string {
  return time.format(milliseconds);
}

/** «۱ فروردین ۱۴۰۵، ۱۸:۳۵» */
export function persianDateTime(milliseconds: number): string {
  return `${persianDate(milliseconds)}، ${persianTime(milliseconds)}`;
}
