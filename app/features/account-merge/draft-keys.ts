import { checkoutJournalKey } from '../checkout/checkout-journal.ts';

const namedKinds = ['address-draft', 'request-draft', 'messages'] as const;

/** What an account can have left unsent on this device. */
export type DraftKind = (typeof namedKinds)[number] | 'checkout';

/** Where the phone remembers a form for requests, whoever fills it in. */
export function requestFormKey(formType: string): string {
  return `zelvora.request-schema.${formType}`;
}

/** The kind of a draft of this account; nothing for every other text in the store. */
export function draftKind(key: string, owner: number): DraftKind | undefined {
  if (key === checkoutJournalKey(owner)) return 'checkout';
  return namedKinds.find((kind) => {
    const prefix = `zelvora.${kind}.${owner}.`;
    return key.startsWith(prefix) && /^[a-z0-9_-]{1,70}$/.test(key.slice(prefix.length));
  });
}

/** The drafts of an account, by key. */
export function draftsOf(entries: ReadonlyMap<string, string>, owner: number): Map<string, string> {
  return new Map([...entries].filter(([key]) => draftKind(key, owner) !== undefined));
}

/** Where the same draft of the other account lies. */
export function targetKey(key: string, source: number, target: number): string {
  const named = key.replace(`.${source}.`, `.${target}.`);
  return named.endsWith(`.${source}`) ? `${named.slice(0, -`${source}`.length)}${target}` : named;
}
