/*
 * Shows list tiles, dividers, a touchable surface and badges with fixed content, and keeps no
 * state. The samples differ by which optional props they get: a leading icon, a subtitle, a
 * trailing arrow, selection or disabling.
 */
import { Badge } from '../toolkit/controls/badge.tsx';
import { Card } from '../toolkit/controls/card.tsx';
import { Divider } from '../toolkit/controls/divider.tsx';
import { Icon } from '../toolkit/controls/icon.tsx';
import { Ink } from '../toolkit/controls/ink.tsx';
import { ListTile } from '../toolkit/controls/list-tile.tsx';
import { Specimen } from './section.tsx';

/**
 * Gives a sample a press handler without any effect. The tile about the device gets no handler at
 * all, so tiles with and without one can be compared.
 */
const nothing = () => undefined;

export function ListsSection() {
  // The badge marks mix strings with `true`, so `String(mark)` makes the React key, for example
  // 'true'. The same test picks the icon: `true` gets the bell, while the counts '۳' and '۱۲۸' get
  // the shopping bag.
  return (
    <>
      <Specimen title="کارت با ردیف‌ها">
        <Card>
          <ListTile
            leading="wifi"
            title="اتصال مستقیم یا پروکسی"
            trailing={<Icon name="chevron_right" />}
            onPress={nothing}
          />
          <Divider />
          <ListTile
            leading="download"
            title="انتقال فایل‌ها"
            subtitle="پیشرفت، توقف و ادامه دانلودها"
            trailing={<Icon name="chevron_right" />}
            onPress={nothing}
          />
          <Divider />
          <ListTile
            title="مشخصات دستگاه"
            subtitle="پس از ورود، برنامه اطلاعاتی مانند مدل دستگاه و نسخهٔ اندروید را برای امنیت و سازگاری امکانات ارسال می‌کند."
          />
        </Card>
      </Specimen>
      <Specimen title="فهرست صفحه‌ها">
        <div>
          <ListTile leading="home-fill" title="خانه" selected onPress={nothing} />
          <ListTile leading="search" title="جستجوی محصولات" onPress={nothing} />
          <ListTile leading="favorite" title="علاقه‌های من" onPress={nothing} disabled />
        </div>
      </Specimen>
      <Specimen title="سطح لمسی">
        <Card>
          <Ink onClick={nothing} style={{ padding: 16, borderRadius: 18 }}>
            هر چیزی می‌تواند یک‌جا لمس شود.
          </Ink>
        </Card>
      </Specimen>
      <Specimen title="نشان" row>
        {['۳', '۱۲۸', true].map((mark) => (
          <span key={String(mark)} style={{ paddingBlockStart: 'var(--text-11)' }}>
            <Badge mark={mark}>
              <Icon name={mark === true ? 'notifications' : 'shopping_bag'} />
            </Badge>
          </span>
        ))}
      </Specimen>
    </>
  );
}
