import { ZvToast } from '../../design/toasts/toast.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { RootServices } from './root-services.ts';

/** Says once that this phone has lost something of what the application keeps on it: nobody else would. */
export async function tellStorageLoss(services: Pick<RootServices, 'channels' | 'context'>): Promise<void> {
  const hasLost = await askPhone(services.channels, 'zelvora/platform', 'takeStorageLoss');
  const { context } = services;
  if (hasLost !== true || !context) return;
  const message = 'بخشی از آخرین تغییرهای شما روی این گوشی ذخیره نماند. سبد خرید و پیش‌نویس‌ها را بررسی کنید.';
  ZvToast.show(context, message, { kind: 'warning' });
}
