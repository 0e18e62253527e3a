/*
 * Shows the fields for entering text and the drop-down list, in states such as filled, empty, with
 * an error and disabled. The values live here and come back through the setters, so the fields can
 * be tried out. Two of them pass a formatter for what is typed: one for phone numbers, one for
 * Latin digits.
 */
import { useState } from 'react';
import { persianPhoneInput } from '../design/text/phone-numbers.ts';
import { SearchField } from '../toolkit/controls/search-field.tsx';
import { Select } from '../toolkit/controls/select.tsx';
import { TextArea, TextField } from '../toolkit/controls/text-field.tsx';
import { latinDigitsInput } from '../toolkit/controls/text-formatter.ts';
import { Specimen } from './section.tsx';

export function FieldsSection() {
  const [phone, setPhone] = useState('');
  // Shared by the first search field and the display name, so typing in one changes the other.
  const [name, setName] = useState('رله');
  // Kept apart from `name`, so that the second search field starts empty and has its hint to show.
  const [empty, setEmpty] = useState('');
  // Starts as 70000 in Persian digits, above the 65535 that the error names. The error is a fixed
  // text and stays for whatever is typed.
  const [port, setPort] = useState('۷۰۰۰۰');
  const [note, setNote] = useState('لطفاً پیش از ارسال تماس بگیرید.');
  // Starts as `undefined`, so the list is first shown with nothing chosen.
  const [mode, setMode] = useState<string>();
  return (
    <>
      <Specimen title="جستجو">
        <SearchField value={name} onChange={setName} hint="جستجو در دسته‌ها" />
        <SearchField value={empty} onChange={setEmpty} hint="جستجو در دسته‌ها" />
      </Specimen>
      <Specimen title="با نام، راهنما و آیکن">
        <TextField
          label="شماره همراه"
          prefix="call"
          dir="ltr"
          type="tel"
          placeholder="۰۹۱۲ ۳۴۵ ۶۷۸۹"
          value={phone}
          onChange={setPhone}
          formatters={[persianPhoneInput]}
        />
        <TextField
          label="نام نمایشی"
          value={name}
          onChange={setName}
          helper="این نام در حساب و نظرهای شما نمایش داده می‌شود."
          maxLength={60}
          counter
        />
        <TextField
          label="پورت"
          dir="ltr"
          inputMode="numeric"
          value={port}
          onChange={setPort}
          formatters={[latinDigitsInput]}
          error="پورت باید بین ۱ و ۶۵۵۳۵ باشد"
        />
        <TextField label="شهر" value="تهران" onChange={() => undefined} disabled />
      </Specimen>
      <Specimen title="چند خط">
        <TextArea label="توضیح سفارش" rows={3} value={note} onChange={setNote} />
      </Specimen>
      <Specimen title="فهرست کشویی">
        <Select
          label="نوار راهبری پایین"
          prefix="view_agenda"
          items={[
            { value: 'full', label: 'کامل؛ آیکن و عنوان' },
            { value: 'compact', label: 'جمع‌وجور' },
            { value: 'hidden', label: 'پنهان؛ استفاده از منو' },
          ]}
          value={mode}
          onChange={setMode}
        />
      </Specimen>
    </>
  );
}
