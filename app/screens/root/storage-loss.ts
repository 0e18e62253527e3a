import { ZvToast } from '../../design/toasts/toast.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { RootServices } from './root-services.ts';

/** Says once that this phone has lost something of what the application keeps on it: nobody else would. */
export async function tellStorageLoss(services: Pick<RootServices, 'channels' | 'context'>): Promise<void> {
  const loss = await askPhone(services.channels, 'zelvora/platform', 'takeStorageLoss');
  const { context } = services;
  const message = loss === 'secrets' ? secretsLost : loss === true ? changesLost : undefined;
  if (message !== undefined && context) ZvToast.show(context, message, { kind: 'warning' });
}

const changesLost =
  'بخشی از آخرین تغییرهای شما روی این گوشی ذخیره نماند. سبد خرید و پیش‌نویس‌ها را بررسی کنید.';
const secretsLost = 'اطلاعات ورود، سبد خرید و پیش‌نویس‌های این گوشی دیگر خوانده نمی‌شود. دوباره وارد حساب شوید.';
