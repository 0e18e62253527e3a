/*
 * Answers two channels through one routine, `ask`, which turns a choice into an identity token. A
 * choice prepared on the phone goes first; without one, a window on the page is asked. Signing in
 * uses the client id that `initialize` has stored, so that call must come before `authenticate`;
 * confirming again brings its own client id and a nonce each time.
 */
import { textForm } from '../../app/base/json.ts';
import { HostError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

/** Gives out proofs for test persons, which its shop believes. */
export interface GoogleIssuer {
  readonly persons: readonly { readonly email: string; readonly name: string; readonly shows: string }[];
  prove(email: string, audience: string, nonce?: string): string;
}

const window = 'zelvora/host_window';
/**
 * These values stand in one list with the persons' email addresses, and `ask` compares them
 * literally, so a value changed here must be changed there too.
 */
const otherChoices = [
  { value: 'refuse', label: 'هیچ‌کدام', note: 'the shopper closes the window' },
  { value: 'broken', label: 'پاسخ خراب', note: 'a proof that the shop does not believe' },
  { value: 'fail', label: 'خطای Google', note: 'Google itself fails' },
];

/** Google as a phone has it: a window asks who the shopper is, unless the developer has said so before. */
export function googleAccounts({ channels, phone }: Host) {
  let serverClientId = '';

  /** `refusal` is what this way of asking calls a closed window. */
  const ask = async (audience: string, refusal: string, nonce?: string): Promise<{ idToken: string }> => {
    const issuer = phone.googleAccounts;
    if (!issuer) throw new HostError('unavailable', 'There is no Google here');
    const persons = issuer.persons.map(({ email, name, shows }) => ({
      value: email,
      label: name,
      note: shows,
    }));
    // `shift` uses the prepared choice up: with two in the queue, the third request opens the
    // window.
    const choice =
      phone.googleChoices.shift() ??
      (await channels.invoke(window, 'choose', {
        title: 'حساب Google خود را انتخاب کنید',
        options: [...persons, ...otherChoices],
      }));
    if (choice === null || choice === 'refuse') throw new HostError(refusal);
    if (choice === 'fail') throw new HostError('failed');
    // 'broken' passes the issuer by, and the request still succeeds: refusing the token is left to
    // the shop.
    return { idToken: choice === 'broken' ? 'broken' : issuer.prove(textForm(choice), audience, nonce) };
  };

  const accounts = channels.answer('zelvora/google_accounts', {
    initialize: (argument) => {
      serverClientId = textForm(argument?.serverClientId);
      return null;
    },
    authenticate: () => ask(serverClientId, 'canceled'),
    signOut: () => null,
  });
  const confirmation = channels.answer('zelvora/platform', {
    reauthenticateGoogle: (argument) => {
      const { serverClientId: audience, nonce } = argument ?? {};
      return ask(textForm(audience), 'cancelled', textForm(nonce));
    },
    cancelGoogleReauthentication: async () => {
      // The window then answers the waiting `choose` with null, and that request ends as
      // 'cancelled'.
      await channels.invoke(window, 'close');
      return null;
    },
  });
  return [...accounts, ...confirmation];
}
