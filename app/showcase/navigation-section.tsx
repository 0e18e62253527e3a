/*
 * Shows a top bar with tabs and two bottom bars that answer to taps. The choices live in local
 * state, so they start over when the section is mounted again.
 */
import { useState } from 'react';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import { Card } from '../toolkit/controls/card.tsx';
import { IconButton } from '../toolkit/controls/icon-button.tsx';
import { type Destination, NavigationBar } from '../toolkit/controls/navigation-bar.tsx';
import { Tabs } from '../toolkit/controls/tabs.tsx';
import { Specimen } from './section.tsx';

/**
 * Each `value` equals its place in the list. Search has no `selectedIcon` and only the cart has a
 * badge, so the bar is seen with and without these optional fields.
 */
const destinations: readonly Destination<number>[] = [
  { value: 0, label: 'خانه', icon: 'home', selectedIcon: 'home-fill' },
  { value: 1, label: 'جستجو', icon: 'search' },
  { value: 2, label: 'علاقه‌ها', icon: 'favorite', selectedIcon: 'favorite-fill' },
  { value: 3, label: 'سبد خرید', icon: 'shopping_bag', selectedIcon: 'shopping_bag-fill', badge: '3' },
  { value: 4, label: 'حساب من', icon: 'person', selectedIcon: 'person-fill' },
];

export function NavigationSection() {
  // Shared by both bottom bars, so a tap in one also moves the other. The short bar has only
  // values 0 to 2: choosing 3 or 4 in the full bar leaves it without a matching destination.
  const [tab, setTab] = useState(0);
  const [about, setAbout] = useState('contact');
  return (
    <>
      <Specimen title="نوار بالا">
        <Card>
          <AppBar
            title="تنظیمات"
            leading={<IconButton icon="arrow_back" label="بازگشت" />}
            actions={<IconButton icon="more_horiz" label="گزینه‌های صفحه" />}
            bottom={
              <Tabs
                label="بخش‌ها"
                tabs={[
                  { value: 'contact', label: 'تماس با ما' },
                  { value: 'about', label: 'درباره ما' },
                ]}
                value={about}
                onChange={setAbout}
              />
            }
          />
        </Card>
      </Specimen>
      <Specimen title="نوار پایین">
        <NavigationBar destinations={destinations} selected={tab} onSelect={setTab} />
        <NavigationBar
          destinations={destinations.slice(0, 3)}
          selected={tab}
          onSelect={setTab}
          labels={false}
        />
      </Specimen>
    </>
  );
}
