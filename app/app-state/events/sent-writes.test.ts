/*
 * Follows writes that failed for want of a connection through a restart of the application, where
 * `SentWrites` takes them up without a page. A test sends a message or an address while requests
 * are rejected, lets them through again, restarts the phone and signs in. That leads to `look`,
 * which has the waiting writes settled in the background, so the results are polled for.
 */
import { expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { AuthSession } from '../../data/session/auth-session.ts';
import { UnsettledWrites } from '../../data/unsettled-writes.ts';
import { homeAddress } from '../../features/addresses/address-phone.testing.ts';
import { addressWrite, SavedAddressRepository } from '../../features/addresses/saved-address-repository.ts';
import { MessagePhone } from '../../features/messages/message-phone.testing.ts';
import { SentWrites } from './sent-writes.ts';

/** The application starts anew, and only its hub is there. */
async function restart(phone: MessagePhone) {
  phone.restart();
  const { hub } = phone;
  const sent = new SentWrites(hub);
  // In place before the sign-in, as `look` does nothing while there is no account.
  hub.auth.addListener(() => sent.look());
  await phone.signIn();
  return hub;
}

test('what was sent before the application was closed goes on without any page', async () => {
  const phone = await MessagePhone.open();
  const id = phone.converse();
  const thread = phone.outbox().thread(id);
  await thread.initialize();
  thread.edit('body', 'کجاست؟');
  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  await thread.send();
  const { auth, platform } = phone.hub;
  const writes = UnsettledWrites.of(platform.preferences);
  // Reading still works, so `list` has its answer and it is the write that fails.
  phone.onRequest = (name, ask) =>
    name.startsWith('GET') ? ask() : Promise.reject(new ConnectionError('Offline'));
  const book = new SavedAddressRepository(auth, phone.secureStore, writes);
  await expect(book.save(await book.list(), undefined, homeAddress)).rejects.toThrow('Offline');

  phone.onRequest = (_, ask) => ask();
  const hub = await restart(phone);
  await expect.poll(() => phone.heal().then(() => phone.said(id))).toEqual(['کجاست؟']);
  const next = new SavedAddressRepository(hub.auth, phone.secureStore);
  await expect.poll(async () => (await next.list()).items.length).toBe(1);
  // Met once nothing is stored or what is left are empty lists, which `flat` makes vanish.
  await expect.poll(() => [...phone.settings.values()].flat()).toEqual([]);
});

test('what waits while accounts are merged reaches the shop afterwards', async () => {
  const phone = await MessagePhone.open();
  const id = phone.converse();
  const writes = UnsettledWrites.of(phone.hub.platform.preferences);
  const book = new SavedAddressRepository(phone.auth, phone.secureStore, writes);
  const before = await book.list();
  const thread = phone.outbox().thread(id);
  await thread.initialize();
  thread.edit('body', 'کجاست؟');
  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  await thread.send();
  await expect(book.save(before, undefined, homeAddress)).rejects.toThrow('Offline');
  phone.onRequest = (_, ask) => ask();
  // Set on the prototype, so that it also holds for a session built during the restart. Requests
  // go through by now: it is the merge that keeps the address waiting.
  const merging = vi.spyOn(AuthSession.prototype, 'mergeNeedsRecovery', 'get').mockReturnValue(true);
  const { auth, platform } = await restart(phone);
  await phone.clock.advance(1000);
  await phone.heal();
  merging.mockRestore();
  expect(UnsettledWrites.of(platform.preferences).namesOf(phone.account, 'address')).toHaveLength(1);
  // Restoring the getter tells nobody. This notification calls `look` again, which has the address
  // settled.
  auth.notifyListeners();
  const next = new SavedAddressRepository(auth, phone.secureStore);
  await expect.poll(async () => (await next.list()).items.length).toBe(1);
  await expect.poll(() => phone.heal().then(() => phone.said(id))).toEqual(['کجاست؟']);
});

test('an address that the shop refuses unseen waits for its writer, who is told', async () => {
  const phone = await MessagePhone.open();
  const { auth, platform } = phone.hub;
  const writes = UnsettledWrites.of(platform.preferences);
  const book = new SavedAddressRepository(auth, phone.secureStore, writes);
  const before = await book.list();
  await book.save(before, undefined, homeAddress);
  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  // Built on the list from before the first save, though the shop's has changed since. Offline,
  // the phone can't learn of a refusal yet; that comes after the restart.
  await expect(book.save(before, undefined, { ...homeAddress, label: 'کار' })).rejects.toThrow('Offline');
  expect(writes.namesOf(phone.account, 'address')).toHaveLength(1);

  phone.onRequest = (_, ask) => ask();
  const hub = await restart(phone);
  const open = () => UnsettledWrites.of(hub.platform.preferences).namesOf(phone.account, 'address');
  await expect.poll(open).toEqual([]);
  expect(writes.attendants(addressWrite(phone.account))).toBe(0);
  const next = new SavedAddressRepository(hub.auth, phone.secureStore);
  // The attempt in the background closed the write but left its refusal for the writer: `recover`
  // passes it on, and afterwards nothing is pending.
  await expect(next.recover()).rejects.toThrow('ذخیره انجام نشد.');
  expect(await next.pending()).toEqual({});
});
