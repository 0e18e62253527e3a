/*
 * Exercises the draft store against a vault made of a Map, whose writes can be told to fail.
 * Drafts go in through one store and come out through the same one or a second on the same vault,
 * so order and content are checked together. The last two tables cover stored texts that are
 * refused and scopes that never reach the vault.
 */
import { expect, test } from 'vitest';
import { NotStored } from '../../data/not-stored.ts';
import { RequestAttachment } from './request-attachment.ts';
import { RequestDraft } from './request-draft.ts';
import { RequestDraftStore } from './request-draft-store.ts';

function open() {
  const texts = new Map<string, string>();
  const failures: Error[] = [];
  const vault = {
    read: async (key: string) => texts.get(key),
    write: async (key: string, value: string) => {
      // Gives up the turn before storing, so a read that did not wait for the queue would find the
      // Map still empty.
      await Promise.resolve();
      // Each error is used up by one write: with one pushed, the first save fails and the second
      // goes through.
      const failure = failures.shift();
      if (failure) throw failure;
      texts.set(key, value);
    },
  };
  return { texts, failures, store: new RequestDraftStore(vault), other: new RequestDraftStore(vault) };
}

const draftOf = (values = {}) => new RequestDraft({ formType: 'pcb', owner: 7, revision: 'r1', values });

test('a reader of another page sees every write before it, as it was when it was asked for', async () => {
  const { store, other, failures } = open();
  failures.push(new Error('full'));
  const draft = draftOf({ size: 1 });
  const first = store.save(draft);
  // The first save has already turned its values into text, so changing the draft now cannot alter
  // what is queued.
  draft.values = { size: 2 };
  const second = store.save(draft);
  draft.values = { size: 3 };
  const read = other.read(7, 'pcb');
  await expect(first).rejects.toThrow(NotStored);
  await second;
  expect(await read).toEqual({ ...draft, values: { size: 2 } });
});

test('an upload comes back as paused, at its place', async () => {
  const { store } = open();
  const draft = draftOf();
  draft.state = 'uploading';
  draft.attachment = new RequestAttachment({
    path: '/a',
    name: 'a.zip',
    size: 9,
    sha256: 'f',
    uploadId: 'u',
    offset: 4,
  });
  await store.save(draft);
  expect(await store.read(7, 'pcb')).toEqual({ ...draft, state: 'paused' });
});

test.each([
  ['not JSON', /Unreadable/],
  ['{}', /Unreadable/],
  ['{"owner":8,"form_type":"pcb"}', 'Draft scope mismatch'],
  ['{"owner":7,"form_type":"pcb","attachment":{"upload_id":5}}', /Unreadable/],
])('%s is no draft of this account', async (text, message) => {
  const { store, texts } = open();
  // Put under the key of account 7, so that the text naming owner 8 is found and then fails the
  // comparison of scopes.
  texts.set('zelvora.request-draft.7.pcb', text);
  await expect(store.read(7, 'pcb')).rejects.toThrow(message);
});

test.each([
  [0, 'pcb'],
  [7, 'Pcb'],
  [7, 'a'.repeat(41)],
])('the scope %d %s is refused', async (owner, formType) => {
  await expect(open().store.read(owner, formType)).rejects.toThrow('Invalid draft scope');
});
