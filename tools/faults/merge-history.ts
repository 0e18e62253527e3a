/*
 * Plays a shopper who makes one of her two accounts while carts, drafts and sign-ins go on
 * changing. The constructor fills both carts before the book takes them down; after that, acts
 * offers what fits the session and the merge page. That page is a MergeController, made in _open
 * and given up in leave or begin. It shares the phone's secure store with the drafts, and the book
 * is handed the entries of that store in begin and again in settle. There an unfinished merge is
 * driven on until a change of the profile succeeds.
 */
import { Collections } from '../../app/app-state/collections/collections.ts';
import { requestUuid } from '../../app/base/uuid.ts';
import type { FavoritesSync } from '../../app/data/collections/favorites-sync.ts';
import type { RecentlyViewedSync } from '../../app/data/collections/recently-viewed-sync.ts';
// Loaded beforehand: the time of these histories does not wait for files.
import '../../app/features/account-merge/account-merge-preparation.ts';
import { MergeController } from '../../app/features/account-merge/view/merge-controller.ts';
import { draftKey, draftNames, draftText, MergeBook, requestForm } from './merge-book.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { type Act, PhoneHistory } from './phone-history.ts';

/**
 * Behind the casts in _open there is only this one method, so a merge preparation that used
 * anything else of the two syncs would break here.
 */
const nothingWaits = { flushForMerge: async () => true };

/**
 * A shopper makes one account of two, while she writes in both and signs in now with one, now with the other. In the
 * end the accounts are one or as they were, with carts and drafts, and both can be changed.
 */
export class MergeHistory extends PhoneHistory {
  protected readonly book: MergeBook;
  private readonly _email: string;
  /** The page, while it is open. */
  private _merge: MergeController | undefined;
  private _drafts = 0;
  private _isAway = false;

  constructor(options: OrderHistoryOptions) {
    super(options);
    const [source, target] = this.accounts;
    const { accounts, carts, switches } = this.gate.shop;
    this._email = `${source}@mail.example`;
    accounts.linkGoogle(source, this._email);
    accounts.updateProfile(source, { identity: { google_linked: true, phone_verified: false } });
    // The source gets articles 0 and 1, the target 1 and 2. Article 1 thus lies in both carts, and
    // a merge has to add it up: 2 in one and 3 in the other must end as 5.
    for (const [place, account] of [source, target].entries()) {
      const lines = this.gate.articles
        .slice(place, place + 2)
        .map((id) => ({ id, quantity: 1 + this.chance.below(3), baseQuantity: 0 }));
      carts.change(carts.ofAccount(account), requestUuid(), lines);
    }
    for (const name of ['merge_needs_login', 'merge_processing', 'merge_conflict']) switches.set(name, 0);
    // One shop refuses for good what it does not know, another one says just that.
    switches.set('merge_unknown', this.chance.happens(0.5) ? Number.POSITIVE_INFINITY : 0);
    // The book reads both carts in its constructor, so it may be made only after the lines above
    // are in them.
    this.book = new MergeBook(this.gate.shop, source, target);
  }

  protected begin(): void {
    this._merge = undefined;
    // Checks whether the phone still holds the session of a merged account without a journal that
    // leads on.
    void this.phone.secureStore.readAll().then((entries) => this.book.started(entries));
  }

  /** The shopper's Google account leads to whichever account it belongs to now. */
  protected override signIn(account: number): Promise<void> {
    const [source] = this.accounts;
    // Once the accounts are merged, the address may belong to another account than the source; if
    // it belongs to none, the number asked for is used.
    const opened = account === source ? this.gate.shop.accounts.byGoogle(this._email) : account;
    return super.signIn(opened ?? account);
  }

  protected override pause(): number {
    // Putting the phone away lengthens only the next pause; the flag is cleared before the long
    // one is returned.
    if (!this._isAway) return super.pause();
    this._isAway = false;
    return 1_000_000;
  }

  /**
   * The first number is 0 where an act does not fit the moment. Proving and confirming need an
   * open page, and ordinary drafts end with the merge, because a later one would no longer tell
   * what the merge carried over.
   */
  protected acts(): readonly Act[] {
    const { _merge: merge } = this;
    const { switches } = this.gate.shop;
    const { auth } = this.shopper;
    const isSource = auth.hasAccount && auth.accountId === this.accounts[0];
    const model = merge?.model;
    const isReady = model?.ready(this.world.now) === true;
    const mayWrite = auth.hasAccount && !this.book.isMerged && !auth.mergeNeedsRecovery;
    return [
      [merge ? 0 : isSource || auth.mergeNeedsRecovery ? 30 : 3, 'opens the page', () => this._open()],
      [merge && isSource && !isReady ? 20 : 0, 'proves who she is', () => this._prove()],
      [isReady ? 60 : 0, 'confirms', () => this._confirm()],
      [model?.phase === 'uncertain' ? 15 : 0, 'asks for the outcome', () => merge?.recover()],
      [model?.canRetry ? 15 : 0, 'sends it again', () => merge?.retryOperation()],
      [model?.canRevise ? 20 : 0, 'begins anew', () => merge?.reviseRejected()],
      [model?.needsSignIn ? 10 : 0, 'signs in for it', () => this._signInForMerge()],
      [merge ? 3 : 0, 'leaves the page', () => this.leave()],
      [mayWrite ? 15 : 0, 'writes a draft', () => this._write()],
      // A page that lies below stores what was typed when it ends.
      [
        auth.hasAccount && auth.mergeNeedsRecovery ? 3 : 0,
        'leaves a draft behind',
        () => this._write('late'),
      ],
      [1, 'puts the phone away', () => void (this._isAway = true)],
      [1, 'will get no session', () => switches.set('merge_needs_login', 1)],
      [1, 'finds the shop at work', () => switches.set('merge_processing', 1)],
    ];
  }

  private _open(): void {
    const { auth, cart } = this.shopper;
    const collections = new Collections({
      auth,
      cart,
      favorites: nothingWaits as FavoritesSync,
      history: nothingWaits as RecentlyViewedSync,
    });
    const refresh = async () => {
      await auth.refreshProfile();
      await cart.sync();
    };
    // The controller's vault is the phone's own store, so what it writes there is among the
    // entries that begin and settle hand to the book.
    this._merge = new MergeController(auth, () => collections.prepareMerge(), refresh, {
      vault: this.phone.secureStore,
    });
    void this._merge.initialize();
  }

  private _prove(): Promise<void> | undefined {
    const { proofs } = this.gate.shop;
    const { sessionIdentity = '' } = this.shopper.auth;
    proofs.add(sessionIdentity, 'google', this._email);
    proofs.add(sessionIdentity, 'phone', `other shopper ${this.accounts[0]}`);
    return this._merge?.refresh();
  }

  private _confirm(): Promise<void> | undefined {
    // Counted before the answer, so a confirmation that fails or is cut off by a kill counts too.
    this.book.count++;
    return this._merge?.confirm();
  }

  private async _signInForMerge(): Promise<void> {
    await this.signIn(this.accounts[1]);
    // The page may have been left while the sign-in was under way; then none is opened again.
    if (!this._merge) return;
    this.leave();
    this._open();
  }

  /** Some drafts are emptied again, and some are on their way to the shop for a while. */
  private async _write(late = ''): Promise<void> {
    const { chance } = this;
    const { accountId } = this.shopper.auth;
    const name = chance.pick(draftNames);
    // The account's number in front lets the book see where a draft was written: the third one of
    // account 7 is "7:3", or "7:3late" when left behind. An emptied draft takes no number, and a
    // late one is never empty.
    const words = !late && chance.happens(0.4) ? '' : `${accountId}:${++this._drafts}${late}`;
    // What lies under the merge page, or belongs to accounts that may not change, sends nothing.
    const isSent = !late && !this._merge && words !== '' && chance.happens(0.1);
    const text = draftText(name, accountId, words, isSent);
    const { secureStore } = this.phone;
    // The form goes first, so a kill between the two writes cannot leave a new draft without it.
    if (name === 'request-draft') await secureStore.write(requestForm.key, requestForm.text);
    await secureStore.write(draftKey(name, accountId), text);
  }

  protected leave(): void {
    this._merge?.dispose();
    this._merge = undefined;
  }

  protected async settle(): Promise<boolean> {
    // Ten rounds at most, each with 60,000 for the trial change and 60,000 for the next step of
    // the merge, so giving up takes at least 1,200,000 of the world's time.
    for (let tries = 10; tries > 0; tries--) {
      if (await this._canWrite()) {
        // The reading is not awaited but runs while the next 1000 pass.
        void this.phone.secureStore.readAll().then((entries) => this.book.found(entries));
        await this.world.pass(1000);
        return true;
      }
      const { _merge: merge } = this;
      this.tell(this.standing);
      if (!merge) this._open();
      else if (merge.model.needsSignIn) void this._signInForMerge();
      else if (merge.model.canRevise) void merge.reviseRejected();
      else void merge.recover();
      await this.world.pass(60_000);
    }
    return false;
  }

  private async _canWrite(): Promise<boolean> {
    let isWritten = false;
    // The change may never be answered, so it is not awaited: it has 60,000 to succeed, and a
    // later success no longer counts for this try. A refusal is told and leaves the result false.
    this.shopper.auth.saveProfile({ last_name: 'x' }).then(
      () => {
        isWritten = true;
      },
      (error: Error) => this.tell(error.message),
    );
    await this.world.pass(60_000);
    return isWritten;
  }

  protected get standing(): string {
    const { auth } = this.shopper;
    const { phase, message, busy } = this._merge?.model ?? {};
    const merge = auth.pendingMerge;
    // Whatever is false, undefined or empty drops out: account 7 with a busy page in phase
    // "uncertain" and no pending merge gives "(7, uncertain, busy)".
    return `(${[auth.hasAccount && auth.accountId, merge?.status, phase, busy && 'busy', message].filter(Boolean).join(', ')})`;
  }
}
