/*
 * Draws the card on which the shopper switches her own lists on and off for the home screen. It
 * keeps no state: the controller comes from the hub's scope, the switches read it while drawing,
 * and a tap goes to its choose(), whose notice draws the card again. The labels are keyed by the
 * list type, so a list added there does not compile until it has a label here.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { HomeWidgetController } from '../home-widget-controller.ts';
import { type WidgetList, widgetLists } from '../widget-list.ts';
import styles from './home-widget-settings.module.css';
import { widgetScope } from './widget-scope.ts';

const labels: Readonly<Record<WidgetList, string>> = {
  orders: 'وضعیت و فهرست سفارش‌ها',
  favorites: 'علاقه‌مندی‌ها',
  cart: 'سبد خرید',
};

/** What of the shopper's own may be seen on the phone's home screen. */
export function HomeWidgetSettings() {
  // The scope holds undefined until the host's effect has run and again after it is gone; the card
  // is absent meanwhile.
  const controller = useListenable(widgetScope(useAppState()), ({ value }) => value);
  return controller ? <Settings controller={controller} /> : null;
}

function Settings({ controller }: { controller: HomeWidgetController }) {
  // The controller changes in place and stays the same object, so a new prop never announces a
  // change; this subscription does.
  useListenable(controller);
  return (
    <Card className={styles.card}>
      <ListTile
        leading="widgets"
        title="ویجت‌های صفحهٔ اصلی"
        subtitle="برای افزودن، روی فضای خالی صفحهٔ اصلی نگه دارید و از بخش ویجت‌ها زلورا را انتخاب کنید. کالای روز و نرخ ارز عمومی‌اند."
      />
      <Divider />
      <p className={styles.note}>
        {controller.availableLists.size === 0
          ? 'برای نمایش فهرست‌های شخصی وارد حساب شوید.'
          : 'این فهرست‌ها روی صفحهٔ اصلی گوشی دیده می‌شوند. اجازه فقط برای همین نشست است و با خروج از حساب یا بسته‌شدن برنامه پایان می‌یابد.'}
      </p>
      {widgetLists.map((list) => (
        <SwitchTile
          key={list}
          title={labels[list]}
          checked={controller.enabled(list)}
          disabled={!controller.canShow(list)}
          onChange={(on) => controller.choose(list, on)}
        />
      ))}
    </Card>
  );
}
