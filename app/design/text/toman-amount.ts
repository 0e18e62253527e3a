const unit = ' تومان';

/** The number in front of the unit of a Toman price («از ۱٬۲۵۰٬۰۰۰»); nothing for any other text. */
export function zvTomanAmount(text: string, currency: string): string | undefined {
  if (currency !== 'IRT' || !text.endsWith(unit)) return undefined;
  const amount = text.slice(0, -unit.length);
  return /[0-9۰-۹٠-٩]/.test(amount) ? amount : undefined;
}
