/*
 * Shows how text that mixes Persian and Latin script, digits and directions is drawn: prices,
 * product names, a phone number, dates, a part code and the steps of the type scale. The section
 * takes no props and keeps no state, as its samples are constants or literals. Lists are mapped to
 * spans whose key is the value itself, so the entries of one list must differ.
 */
import { persianDate, persianDateTime } from '../base/persian-dates.ts';
import { persianDecimal } from '../base/persian-decimal.ts';
import { ZvProductName } from '../design/product/product-name.tsx';
import { ZvMoneyText } from '../design/text/money-text.tsx';
import { persianPhoneDisplay } from '../design/text/phone-numbers.ts';
import { Specimen } from './section.tsx';

const names = ['ماژول ESP32 DevKit برد توسعه', 'ESP32-WROOM-32 ماژول وای‌فای', 'ترانزیستور 2N2222 بسته‌ای'];
/**
 * Five families times three sizes give 15 names, from `display-large` to `label-small`; each is
 * put into `var(--…)` below, so it must match a custom property of the styles.
 */
const scale = ['display', 'headline', 'title', 'body', 'label'].flatMap((family) =>
  ['large', 'medium', 'small'].map((size) => `${family}-${size}`),
);
/**
 * Months count from zero here, so 2 is March: 21 March 2026, 09:30 UTC, in milliseconds.
 */
const moment = Date.UTC(2026, 2, 21, 9, 30);

export function TextSection() {
  return (
    <>
      <Specimen title="مبلغ" row>
        {[11, 14, 20, 28].map((size) => (
          <span key={size} style={{ font: `800 var(--text-${size}) / 1.35 var(--font)` }}>
            <ZvMoneyText text="از ۱٬۲۵۰٬۰۰۰ تومان" currency="IRT" />
          </span>
        ))}
        <s style={{ font: 'var(--body-small)' }}>
          <ZvMoneyText text="۱٬۴۰۰٬۰۰۰ تومان" currency="IRT" />
        </s>
        <ZvMoneyText text="۱۲٬۵۰۰ ریال" currency="IRR" />
      </Specimen>
      <Specimen title="نام کالا">
        {names.map((name) => (
          <span key={name} style={{ font: 'var(--title-small)' }}>
            <ZvProductName text={name} />
          </span>
        ))}
      </Specimen>
      <Specimen title="تلفن، عدد و تاریخ">
        <span>
          <bdi dir="ltr">{persianPhoneDisplay('+982112345678')}</bdi>
        </span>
        <span>{persianDecimal(1234567.5)}</span>
        <span>{persianDate(moment)}</span>
        <span>{persianDateTime(moment)}</span>
        <span style={{ fontFamily: 'var(--font-mono)' }}>
          <bdi dir="ltr">STM32F103C8T6</bdi>
        </span>
      </Specimen>
      <Specimen title="اندازه‌ها">
        {scale.map((name) => (
          <span key={name} style={{ font: `var(--${name})` }}>
            قطعه‌های الکترونیک ۱۲۳
          </span>
        ))}
      </Specimen>
    </>
  );
}
