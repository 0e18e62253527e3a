/*
 * Checks what SentRequest makes of the shop's JSON, above all where a title, label or date is
 * missing or odd.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { SentRequest } from './sent-request.ts';

// 'toString' stands for a status without a label: it must come back as it is, not as the method
// that objects inherit.
test.each<[JsonObject, Partial<SentRequest>]>([
  [
    { type: 'pcb', title: ' ', status: 'quoted' },
    { title: 'ساخت PCB', status: 'اعلام قیمت' },
  ],
  [
    { title: ' LM358 ', status: 'quoted', status_label: 'قیمت داده شد' },
    { title: 'LM358', status: 'قیمت داده شد' },
  ],
  [
    { status: 'toString', status_label: null },
    { title: 'تأمین قطعات', status: 'toString' },
  ],
  [{ created_at: '2026-03-09T00:30:00' }, { status: '', day: '2026/03/09' }],
  [{ created_at: 'soon' }, { day: undefined }],
])('of a request the shopper reads: %o', (json, expected) => {
  expect(new SentRequest(json)).toMatchObject(expected);
});
