import type { ClientSupportController, ClientSupportFailure } from './client-support-controller.ts';
import type { ClientSupportStatus } from './client-support-projection.ts';

const failures: Readonly<Record<Exclude<ClientSupportFailure, 'connection'>, string>> = {
  authentication: 'سرویس بررسی نسخه به ورود نیاز دارد؛ وضعیت نسخه مشخص نیست.',
  service: 'سرویس بررسی نسخه اکنون در دسترس نیست؛ وضعیت نسخه مشخص نیست.',
  invalidResponse: 'پاسخ سرویس بررسی نسخه معتبر نیست؛ وضعیت نسخه مشخص نیست.',
};
const verdicts: Readonly<Record<ClientSupportStatus, string>> = {
  supported: 'نسخهٔ برنامه پشتیبانی می‌شود.',
  updateAvailable: 'نسخهٔ تازه در دسترس است.',
  unsupportedVersion: 'برای ادامه، برنامه را به‌روز کنید.',
  unknown: 'وضعیت پشتیبانی این نسخه هنوز مشخص نیست.',
};

type Support = Pick<ClientSupportController, 'failure' | 'loading' | 'requiresUpdate'> & {
  readonly projection: Pick<NonNullable<ClientSupportController['projection']>, 'status'> | undefined;
};

/** What is known of the support for the installed version, in one sentence. */
export function clientSupportText({ failure, loading, requiresUpdate, projection }: Support): string {
  if (failure === 'connection') {
    return requiresUpdate
      ? 'بررسی دوبارهٔ نسخه انجام نشد. اتصال را بررسی کنید و دوباره تلاش کنید.'
      : 'اتصال برای بررسی نسخه برقرار نشد. می‌توانید از برنامه استفاده کنید.';
  }
  if (failure) return failures[failure];
  return loading ? 'در حال بررسی نسخهٔ برنامه…' : verdicts[projection?.status ?? 'unknown'];
}
