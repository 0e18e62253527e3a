/*
 * Tells the shopper that details of the device are sent, and offers a switch for reports about
 * updates. The two parts appear independently: the first is plain information without a control,
 * the second saves its choice through the update scope and shows when that fails.
 */
import { useState } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { useTask } from '../../../toolkit/use-task.tsx';
import { type UpdateEventChoice, useUpdateEventChoice } from '../../updates/view/update-event-scope.tsx';
import { useSettingsCapabilities } from './settings-capabilities.tsx';
import styles from './settings-screen.module.css';

/** What the application tells the shop by itself, and what of that the shopper can stop. */
export function Privacy() {
  const { deviceFeatures } = useSettingsCapabilities();
  // The notice needs both this capability of the hub and a place with device features.
  const reportsDevice = useHub((hub) => hub.capability('telemetry'));
  const updateEvents = useUpdateEventChoice();
  return (
    <>
      {deviceFeatures && reportsDevice && (
        <section>
          <h2 className={styles.title}>
            <Icon name="shield_person" />
            حریم خصوصی
          </h2>
          <Card>
            <ListTile
              title="مشخصات دستگاه"
              subtitle="پس از ورود، برنامه اطلاعاتی مانند مدل دستگاه و نسخهٔ اندروید را برای امنیت و سازگاری امکانات ارسال می‌کند."
            />
          </Card>
        </section>
      )}
      {updateEvents?.available && <UpdateEventPrivacy choice={updateEvents} />}
    </>
  );
}

function UpdateEventPrivacy({ choice }: { choice: UpdateEventChoice }) {
  // The alert paragraph is there from the start and empty, so that a screen reader can notice the
  // text when it comes.
  const [hasFailed, setFailed] = useState(false);
  const [isSaving, change] = useTask(async (allowed: boolean) => {
    // Takes away the message of an earlier failure before the new attempt.
    setFailed(false);
    // A rejected save ends here as a message. The switch shows choice.preference and not the value
    // pressed, so it doesn't claim a choice that wasn't saved.
    await choice.setPreference(allowed).catch(() => setFailed(true));
  });
  return (
    <Card className={styles.card}>
      <SwitchTile
        title="گزارش عملکرد به‌روزرسانی"
        subtitle="برای بهبود دریافت و نصب، مراحل به‌روزرسانی و خطاهای آن حتی پیش از ورود گزارش می‌شوند. شناسهٔ دستگاه و اطلاعات حساب ارسال نمی‌شود."
        leading="system_update_alt"
        checked={choice.preference}
        disabled={isSaving}
        onChange={(allowed) => void change(allowed)}
      />
      <p role="alert" className={styles.failure}>
        {hasFailed && 'انتخاب شما ذخیره نشد. دوباره تلاش کنید.'}
      </p>
    </Card>
  );
}
