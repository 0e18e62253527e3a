/*
 * Reads a product's title from the shop and replaces it. Both ways take the admin grant first,
 * then the ledger that belongs to the controller and the grant, and send their work through one
 * gate that admits a single piece at a time. The ledger keeps the title returned last and its
 * grant, and an edit must start from that very object.
 */
import { requestUuid } from '../../base/uuid.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { adminFailure } from './admin-failure.ts';
import { AdminFrame, type AdminGrant } from './admin-frame.ts';
import { AdminOperations } from './admin-operations.ts';
import { type AdminProductTitle, isTitle, parseAdminTitle } from './admin-product-title.ts';

const capability = 'admin_product_title';

/** Reads and writes product titles, one request at a time. A write starts from the title that was read last. */
export class AdminTitles {
  private readonly _auth: AuthController;
  private readonly _frame: AdminFrame;

  constructor(auth: AuthController) {
    this._auth = auth;
    this._frame = new AdminFrame(auth);
  }

  async read(productId: number): Promise<AdminProductTitle> {
    const grant = this._frame.adminGrant(capability);
    const ledger = AdminOperations.of(this._auth, grant);
    // Written as a negation so that NaN is refused too. It follows the grant, so a caller without
    // the right hears of that first.
    if (!(productId >= 1)) throw adminFailure(400);
    return this._alone(ledger, grant, () => this._read(grant, productId));
  }

  async edit(base: AdminProductTitle, text: string): Promise<AdminProductTitle> {
    const grant = this._frame.adminGrant(capability);
    const ledger = AdminOperations.of(this._auth, grant);
    if (ledger.titleBusy) throw adminFailure(423);
    // Compared by identity: an equal copy of the title is refused.
    if (ledger.titleGrant !== grant || ledger.title !== base) throw adminFailure(409);
    const title = text.trim();
    if (title === base.title || !isTitle(title)) throw adminFailure(400);
    return this._alone(ledger, grant, () => this._write(grant, base, title));
  }

  /** Whatever fails leaves nothing to start an edit from: the title must be read again. */
  private async _alone(
    ledger: AdminOperations,
    grant: AdminGrant,
    work: () => Promise<AdminProductTitle>,
  ): Promise<AdminProductTitle> {
    // No await lies between this check and the mark below, so two calls can not both pass.
    if (ledger.titleBusy) throw adminFailure(423);
    ledger.titleBusy = true;
    ledger.title = undefined;
    try {
      const title = await work();
      // The right can end while the request runs; the title is then neither kept nor returned.
      this._frame.stillAdmin(grant, capability);
      ledger.titleGrant = grant;
      ledger.title = title;
      return title;
    } finally {
      ledger.titleBusy = false;
    }
  }

  private async _read(grant: AdminGrant, productId: number): Promise<AdminProductTitle> {
    const answer = await this._frame.adminRequest(grant, capability, 'GET', titlePath(productId));
    return parseAdminTitle(answer, productId);
  }

  /** Sent once. Where the answer proves nothing, the shop's present title tells what became of it. */
  private async _write(
    grant: AdminGrant,
    base: AdminProductTitle,
    title: string,
  ): Promise<AdminProductTitle> {
    const isDone = (now: AdminProductTitle) => now.title === title && now.revision !== base.revision;
    const body = { title, expected_revision: base.revision, request_id: requestUuid() };
    try {
      const answer = await this._frame.adminRequest(grant, capability, 'PUT', titlePath(base.id), {
        body,
        revision: base.revision,
      });
      const written = parseAdminTitle(answer, base.id);
      // An answer to another request, or one with the old revision, falls through to the reading
      // below.
      if (answer.request_id === body.request_id && isDone(written)) return written;
    } catch (error) {
      // A status below 500, such as 409 for a stale revision, is final. From 500 on the write may
      // have happened.
      if (!(error instanceof AuthFailure) || error.status < 500) throw error;
    }
    // A failed reading counts as no proof and ends in 503.
    const present = await this._read(grant, base.id).catch(() => undefined);
    this._frame.stillAdmin(grant, capability);
    if (!present || !isDone(present)) throw adminFailure(503);
    return present;
  }
}

function titlePath(productId: number): string {
  return `/admin/products/${productId}/title`;
}
