import { type JsonObject, objectList } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';

export interface BankAccountField {
  readonly key: string;
  readonly label: string;
  readonly value: string;
  /** A number to be typed into a banking application: written from left to right, and worth copying. */
  readonly isCode: boolean;
}

const accountFields = [
  { key: 'bank_name', label: 'بانک', isCode: false },
  { key: 'account_name', label: 'نام صاحب حساب', isCode: false },
  { key: 'account_number', label: 'شماره حساب', isCode: true },
  { key: 'iban', label: 'شماره شبا', isCode: true },
  { key: 'sort_code', label: 'کد بانک یا شعبه', isCode: true },
  { key: 'bic', label: 'کد سوئیفت', isCode: true },
] as const;

/** What the shopper needs in order to pay by bank transfer. */
export interface BankTransfer {
  /** May be empty. */
  readonly instructions: string;
  /** Every account that says something of itself, as its fields. */
  readonly accounts: readonly (readonly BankAccountField[])[];
}

/** The transfer for which the payment of an order waits; nothing when it waits for none, or says nothing of it. */
export function bankTransferOf(payment: Readonly<JsonObject>): BankTransfer | undefined {
  if (payment.status !== 'awaiting_bank_transfer') return undefined;
  const instructions = cleanText(payment.instructions);
  const accounts = objectList(payment.bank_accounts)
    .map((account) =>
      accountFields
        .map((field) => ({ ...field, value: cleanText(account[field.key]) }))
        .filter(({ value }) => value !== ''),
    )
    .filter((fields) => fields.length > 0);
  return instructions === '' && accounts.length === 0 ? undefined : { instructions, accounts };
}

function cleanText(value: unknown): string {
  return typeof value === 'string' ? plainText(value).trim() : '';
}
