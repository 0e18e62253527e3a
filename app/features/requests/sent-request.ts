import { parseInstant } from '../../base/instant.ts';
import { intValue, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { listedObjects } from '../../data/listed-objects.ts';
import type { ListedPage } from '../../data/shop-list.ts';

const statusLabels: Readonly<Record<string, string>> = {
  new: 'ثبت شده',
  reviewing: 'در حال بررسی',
  quoted: 'اعلام قیمت',
  accepted: 'تأیید شده',
  completed: 'تکمیل شده',
  cancelled: 'لغو شده',
};

/** A request that the shop has, for a board or for parts, parsed from its JSON. What is missing there is empty. */
export class SentRequest {
  readonly id: string;
  /** A board is to be made; else parts are to be found. */
  readonly isBoard: boolean;
  readonly title: string;
  /** By which the shopper can follow it. */
  readonly code: string;
  /** In words. */
  readonly status: string;
  /** On which it was sent, where the phone is: 2026/03/09. */
  readonly day: string | undefined;
  /** As the shop sent it, for whoever stores it. */
  readonly json: Readonly<JsonObject>;

  constructor(json: Readonly<JsonObject>) {
    const status = textForm(json.status);
    this.json = json;
    this.id = textForm(json.id);
    this.isBoard = json.type === 'pcb';
    this.title = textForm(json.title).trim() || (this.isBoard ? 'ساخت PCB' : 'تأمین قطعات');
    this.code = textForm(json.code);
    this.status = textForm(
      json.status_label ?? (Object.hasOwn(statusLabels, status) ? statusLabels[status] : status),
    );
    this.day = dayOf(parseInstant(json.created_at));
  }

  /** Those of one page of the account's requests. */
  static pageOf({ items, pagination }: JsonObject, page: number): ListedPage<SentRequest> {
    const { next_page: nextPage, has_more: hasMore } = objectMap(pagination);
    const next = intValue(nextPage, page + 1);
    return {
      items: listedObjects(items).map((item) => new SentRequest(item)),
      next: hasMore === true && next > page ? next : undefined,
    };
  }
}

function dayOf(time: number | undefined): string | undefined {
  if (time === undefined) return undefined;
  const date = new Date(time);
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  return `${date.getFullYear()}/${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}`;
}
