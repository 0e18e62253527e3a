/*
 * Shows the controls for choosing: switches, checkboxes, tiles, radio buttons, chips and a
 * segmented button. Each is controlled, so it shows what the state here says and reports a change
 * back through a setter. Several share one value and move together, while disabled ones and some
 * chips are there only to be looked at.
 */
import { useState } from 'react';
import { Checkbox } from '../toolkit/controls/checkbox.tsx';
import { Chip } from '../toolkit/controls/chip.tsx';
import { CheckboxTile, RadioTile, SwitchTile } from '../toolkit/controls/list-tile.tsx';
import { RadioGroup } from '../toolkit/controls/radio.tsx';
import { SegmentedButton } from '../toolkit/controls/segmented-button.tsx';
import { Switch } from '../toolkit/controls/switch.tsx';
import { Specimen } from './section.tsx';

/**
 * Each label is the key, the text and the value of its chip at once, so no two may be the same.
 */
const sorts = ['پیشنهادی', 'تازه‌ترین', 'محبوب‌تر', 'ارزان‌تر', 'گران‌تر'];

export function ChoicesSection() {
  // Shared by the switches, checkboxes and tiles. The inverted ones show `!on` and turn the
  // reported value round again: with `on` true the second switch is off, and turning it on reports
  // true, which sets `on` to false and so turns the first one off. The `invalid` checkbox has a
  // fixed `checked`, so it stays empty whatever it reports.
  const [on, setOn] = useState(true);
  // Holds one label, so choosing a chip releases the one before. Pressing the selected chip again
  // leaves it selected.
  const [sort, setSort] = useState(sorts[0]);
  // This and `role` have to start with the `value` of one of their options, or none would be shown
  // as chosen.
  const [shipping, setShipping] = useState('post');
  const [role, setRole] = useState('host');
  return (
    <>
      <Specimen title="کلید و کادر" row>
        <Switch aria-label="نمونه" checked={on} onChange={setOn} />
        <Switch aria-label="نمونه" checked={!on} onChange={(value) => setOn(!value)} />
        <Switch aria-label="نمونه" checked disabled onChange={setOn} />
        <Checkbox aria-label="نمونه" checked={on} onChange={setOn} />
        <Checkbox aria-label="نمونه" checked={!on} onChange={(value) => setOn(!value)} />
        <Checkbox aria-label="نمونه" checked={false} invalid onChange={setOn} />
        <Checkbox aria-label="نمونه" checked disabled onChange={setOn} />
      </Specimen>
      <Specimen title="ردیف‌های انتخاب">
        <SwitchTile
          leading="mobile_vibrate"
          title="لرزش کوتاه"
          subtitle="هنگام تغییر تعداد و انتخاب کالا"
          checked={on}
          onChange={setOn}
        />
        <CheckboxTile
          title="می‌خواهم بدون گذرواژه وارد شوم"
          subtitle="با کد پیامکی یا روش ورود تأییدشدهٔ حسابم وارد می‌شوم."
          checked={on}
          onChange={setOn}
        />
        <RadioGroup label="روش ارسال" value={shipping} onChange={setShipping}>
          <RadioTile value="post" title="پست پیشتاز" subtitle="دو تا چهار روز کاری" />
          <RadioTile value="courier" title="پیک تهران" />
          <RadioTile value="pickup" title="تحویل حضوری" disabled />
        </RadioGroup>
      </Specimen>
      <Specimen title="تراشه‌ها" row>
        {sorts.map((label) => (
          <Chip key={label} selected={label === sort} onPress={() => setSort(label)}>
            {label}
          </Chip>
        ))}
        <Chip icon="tune" onPress={() => undefined}>
          فیلترها
        </Chip>
        <Chip onRemove={() => undefined}>ماژول وای‌فای</Chip>
        <Chip onPress={() => undefined} disabled>
          غیرفعال
        </Chip>
        <Chip>فقط متن</Chip>
      </Specimen>
      <Specimen title="دکمهٔ چندبخشی">
        <SegmentedButton
          label="نقش این دستگاه"
          segments={[
            { value: 'host', label: 'میزبان' },
            { value: 'guest', label: 'اتصال به میزبان' },
          ]}
          value={role}
          onChange={setRole}
        />
      </Specimen>
    </>
  );
}
