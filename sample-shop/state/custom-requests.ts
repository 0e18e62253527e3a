/*
 * Keeps shoppers' custom requests and receives their files piece by piece. An upload is opened
 * with an announced size and hash, grows by consecutive pieces, and is checked as a whole when the
 * last one arrives; submitting then ties the finished upload to a request. The database holds all
 * progress, so a client can ask for the offset and go on after a break. Requests and uploads are
 * both found through the account together with an id that derives from the request or upload.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { Clock } from '../../app/base/clock.ts';
import { instantText } from '../../app/base/instant.ts';
import { isJsonObject, type JsonObject, objectList, objectMap, textForm } from '../../app/base/json.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { AnsweredRequests } from './answered-requests.ts';
import { requestForms } from './request-forms.ts';
import type { Row, ShopDatabase } from './shop-database.ts';

/**
 * A page query asks for one row more than this, to learn whether another page follows.
 */
const requestsPerPage = 12;
const day = 86_400_000;

export interface UploadPlan {
  readonly formType: string;
  readonly filename: string;
  readonly size: number;
  /**
   * Lowercase hex, as digest('hex') writes it, since addPiece compares the two texts strictly.
   */
  readonly sha256: string;
}

/** What shoppers want to have made or found for them, with the files that they send along. */
export class CustomRequests {
  /** As the shop has them today. */
  forms: readonly JsonObject[] = requestForms;
  /** Of each piece of a file. It must arrive within its time also over a very slow connection. */
  chunkSize = 65_536;
  private readonly _database: ShopDatabase;
  private readonly _answered: AnsweredRequests;
  private readonly _clock: Clock;

  constructor(database: ShopDatabase, answered: AnsweredRequests, clock: Clock) {
    this._database = database;
    this._answered = answered;
    this._clock = clock;
    // In request_uploads, held counts the bytes stored so far and is thus the offset of the next
    // piece. The unique upload column lets a file belong to one request at most, while requests
    // without a file store null, which SQLite doesn't count as a duplicate. The pieces rely on the
    // cascade to go when their upload is deleted.
    database.define(`
      CREATE TABLE IF NOT EXISTS custom_requests (
        id INTEGER PRIMARY KEY, account INTEGER NOT NULL, request_id TEXT NOT NULL, type TEXT NOT NULL,
        title TEXT NOT NULL, status TEXT NOT NULL, fields TEXT NOT NULL, upload TEXT UNIQUE, created_at INTEGER NOT NULL,
        UNIQUE (account, request_id));
      CREATE TABLE IF NOT EXISTS request_uploads (
        id TEXT PRIMARY KEY, account INTEGER NOT NULL, form_type TEXT NOT NULL, filename TEXT NOT NULL,
        size INTEGER NOT NULL, sha256 TEXT NOT NULL, held INTEGER NOT NULL, is_complete INTEGER NOT NULL) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS request_upload_pieces (
        upload TEXT NOT NULL REFERENCES request_uploads (id) ON DELETE CASCADE, start INTEGER NOT NULL, bytes BLOB NOT NULL,
        PRIMARY KEY (upload, start))`);
    // Samples are added only to an empty table. The transaction matters: a half-finished set would
    // count as filled at the next start and never be completed.
    if (database.one('SELECT id FROM custom_requests')) return;
    database.transaction(() => {
      for (const sample of sampleRequests(clock.now())) this._add(sample);
    });
  }

  /** Opens one upload for each request id, however often it is asked for. One that was forgotten begins anew. */
  openUpload(account: number, requestId: string, plan: UploadPlan): JsonObject {
    const { formType, filename, size, sha256 } = plan;
    const upload = objectMap(this._form(formType).upload);
    // 'Board.ZIP' gives 'zip'. Without a dot lastIndexOf is -1, so the whole name is taken as the
    // extension.
    const extension = filename.slice(filename.lastIndexOf('.') + 1).toLowerCase();
    if (!Array.isArray(upload.extensions) || !upload.extensions.includes(extension))
      throw new BadRequest(415, 'invalid_file_type', 'این نوع فایل پذیرفته نمی‌شود.');
    // Written as a negation so that NaN is refused as well, be it the size or the limit of a form
    // that states none. Both bounds are allowed sizes.
    if (!(size >= 1 && size <= Number(upload.max_bytes)))
      throw new BadRequest(413, 'file_too_large', 'حجم فایل بیش از اندازه است.');
    const id = `up_${requestId}`;
    // An existing row is left as it is, with its first plan and its progress, so the reply tells a
    // returning client where to go on. The two zeros are held and is_complete.
    this._database.run(
      'INSERT OR IGNORE INTO request_uploads VALUES (?, ?, ?, ?, ?, ?, 0, 0)',
      id,
      account,
      formType,
      filename,
      size,
      sha256,
    );
    return this.upload(account, id);
  }

  upload(account: number, id: string): JsonObject {
    const row = this._upload(account, id);
    return {
      upload_id: id,
      size: Number(row.size),
      offset: Number(row.held),
      state: row.is_complete ? 'complete' : 'uploading',
      chunk_size: this.chunkSize,
    };
  }

  /** Takes the next piece; with the last one the whole file must be what was announced. */
  addPiece(account: number, id: string, offset: number, bytes: Uint8Array): JsonObject {
    const { size, held, sha256 } = this._upload(account, id);
    const end = offset + bytes.length;
    // A piece must start exactly where the last one ended. For 100,000 bytes, a first piece of
    // 65,536 moves held to 65,536, and the next must start there with at most 34,464 bytes. An
    // empty piece would take the start that the following one needs as its key. A full upload
    // accepts nothing more, as any further byte passes the size.
    if (offset !== held || bytes.length === 0 || end > Number(size))
      throw new BadRequest(409, 'wrong_offset');
    // Piece and offset change together; otherwise held would no longer match the stored bytes, and
    // the client would resume at the wrong place.
    this._database.transaction(() => {
      this._database.run('INSERT INTO request_upload_pieces VALUES (?, ?, ?)', id, offset, bytes);
      this._database.run(
        'UPDATE request_uploads SET held = ?, is_complete = ? WHERE id = ?',
        end,
        end === size ? 1 : 0,
        id,
      );
    });
    // Checked once, on the joined pieces. A file that differs is dropped entirely, so opening the
    // same request id again starts from offset 0.
    if (end === size && createHash('sha256').update(this.file(id)).digest('hex') !== sha256) {
      this.dropUpload(account, id);
      throw new BadRequest(422, 'invalid_upload', 'فایل سالم نرسید. دوباره تلاش کنید.');
    }
    return this.upload(account, id);
  }

  dropUpload(account: number, id: string): void {
    // A file that a request already uses stays, without an error, and so does one of another
    // account.
    this._database.run(
      `DELETE FROM request_uploads WHERE id = ?1 AND account = ?2
        AND NOT EXISTS (SELECT 1 FROM custom_requests WHERE upload = ?1)`,
      id,
      account,
    );
  }

  /** What the shop holds of a file. */
  file(upload: string): Uint8Array {
    // The order by start puts the file together again; addPiece has made sure that the pieces join
    // without gaps or overlaps. An unfinished upload gives its beginning, an unknown one an empty
    // buffer.
    const pieces = this._database.all(
      'SELECT bytes FROM request_upload_pieces WHERE upload = ? ORDER BY start',
      upload,
    );
    return Buffer.concat(pieces.map(({ bytes }) => bytes as Uint8Array));
  }

  /** Makes one request for each request id, however often it comes. */
  submit(account: number, requestId: string, content: JsonObject): JsonObject {
    this._answered.once(`requests/${account}`, requestId, content, () => {
      const { form_type: type, schema_revision: revision, fields, upload_id: upload } = content;
      const form = this._form(textForm(type));
      // The fields were filled in against one revision of the form, so a client with an older one
      // has to load it again.
      if (revision !== form.revision)
        throw new BadRequest(409, 'schema_changed', 'فرم به‌روز شده است. دوباره تلاش کنید.');
      if (upload !== undefined) this._checkUpload(account, textForm(type), textForm(upload));
      const values = objectMap(fields);
      this._add({
        account,
        requestId,
        type: textForm(type),
        title: titleOf(values),
        status: 'new',
        fields: values,
        upload: upload === undefined ? undefined : textForm(upload),
        createdAt: this._clock.now(),
      });
      // Nothing needs keeping in the answer, because the reply is read from the request's row. A
      // repeated submit therefore shows the status as it is now.
      return {};
    });
    return this.find(account, requestId) ?? {};
  }

  find(account: number, requestId: string): JsonObject | undefined {
    const row = this._database.one(
      'SELECT * FROM custom_requests WHERE account = ? AND request_id = ?',
      account,
      requestId,
    );
    return row && requestOf(row);
  }

  /** The newest first; pages count from 1. */
  page(account: number, page: number): { items: JsonObject[]; hasMore: boolean } {
    // The id settles equal times, so that rows don't swap between pages. Page 3 skips 24 rows;
    // with 30 requests it finds 6 and hasMore is false, while page 1 fetches 13, shows 12 and
    // reports more.
    const rows = this._database.all(
      'SELECT * FROM custom_requests WHERE account = ? ORDER BY created_at DESC, id DESC LIMIT ? OFFSET ?',
      account,
      requestsPerPage + 1,
      (page - 1) * requestsPerPage,
    );
    return { items: rows.slice(0, requestsPerPage).map(requestOf), hasMore: rows.length > requestsPerPage };
  }

  /** Everything that an account has asked for, as the staff sees it. */
  all(account: number): { requestId: string; fields: JsonObject; upload: string | undefined }[] {
    return this._database
      .all('SELECT * FROM custom_requests WHERE account = ? ORDER BY id', account)
      .map((row) => ({
        requestId: String(row.request_id),
        fields: JSON.parse(String(row.fields)) as JsonObject,
        upload: row.upload === null ? undefined : String(row.upload),
      }));
  }

  /** The shop goes on with a request. False when there is no such request. */
  setStatus(id: number, status: string): boolean {
    return this._database.run('UPDATE custom_requests SET status = ? WHERE id = ?', status, id).changes > 0;
  }

  private _form(type: string): JsonObject {
    // Looked up at each call, since the public forms can be replaced while the shop runs.
    const form = this.forms.find(({ id }) => id === type);
    if (!form) throw new BadRequest(422, 'unknown_form', 'این فرم اکنون در دسترس نیست.');
    return form;
  }

  private _upload(account: number, id: string): Row {
    const row = this._database.one('SELECT * FROM request_uploads WHERE id = ? AND account = ?', id, account);
    // An upload of another account gets the same reply as one that doesn't exist.
    if (!row) throw new BadRequest(404, 'unknown_upload');
    return row;
  }

  private _checkUpload(account: number, type: string, id: string): void {
    const row = this._database.one('SELECT * FROM request_uploads WHERE id = ? AND account = ?', id, account);
    const isUsed = this._database.one('SELECT id FROM custom_requests WHERE upload = ?', id) !== undefined;
    // The file must have arrived in full, been opened for this same form type and not be tied to
    // another request. A missing row fails the first test.
    if (!row?.is_complete || row.form_type !== type || isUsed)
      throw new BadRequest(
        409,
        'invalid_upload',
        'فایل درخواست پیدا نشد. دوباره ثبت کنید تا از نو فرستاده شود.',
      );
  }

  private _add(request: {
    readonly account: number;
    readonly requestId: string;
    readonly type: string;
    readonly title: string;
    readonly status: string;
    readonly fields: JsonObject;
    readonly upload?: string | undefined;
    readonly createdAt: number;
  }): void {
    // Values go by position and must follow the column order of the table. An empty table gives id
    // 4101, so the 30 samples end at 4130 and the next request becomes 4131.
    this._database.run(
      `INSERT INTO custom_requests VALUES (
        (SELECT coalesce(max(id), 4100) + 1 FROM custom_requests), ?, ?, ?, ?, ?, ?, ?, ?)`,
      request.account,
      request.requestId,
      request.type,
      request.title,
      request.status,
      JSON.stringify(request.fields),
      request.upload ?? null,
      request.createdAt,
    );
  }
}

function requestOf(row: Row): JsonObject {
  const id = Number(row.id);
  return {
    id,
    code: `${row.type === 'pcb' ? 'PCB' : 'IMP'}-${id}`,
    type: String(row.type),
    title: String(row.title),
    status: String(row.status),
    created_at: instantText(Number(row.created_at)),
  };
}

/** How the shopper will know the request again; empty when nothing in it has a name. */
function titleOf(values: JsonObject): string {
  // Only the first object among the items counts. An empty board name falls through to its part
  // number, then to its name.
  const [item] = objectList(values.items).filter(isJsonObject);
  return textForm(values.board_name) || textForm(item?.part_number) || textForm(item?.name);
}

function sampleRequests(now: number) {
  const statuses = ['new', 'reviewing', 'quoted', 'accepted', 'completed', 'cancelled', 'completed'];
  const titles = ['برد کنترل دما', 'STM32H743VIT6', '', 'ماژول رله ۸ کاناله', 'ADS1256IDBR', 'برد تغذیه'];
  return Array.from({ length: 30 }, (_, index) => {
    // Age runs from 30 down to 1, so ids rise with time. It also sets the date by its square: the
    // oldest is 900 days back, the newest one day. Age 1 gives 'STM32H743VIT6', which starts with
    // a Latin capital and is thus foreign, with status new; age 2 has an empty title and counts as
    // pcb.
    const age = 30 - index;
    const title = titles[age % titles.length] ?? '';
    return {
      account: 101,
      requestId: randomUUID(),
      type: /^[A-Z]/.test(title) ? 'foreign' : 'pcb',
      title,
      status: age > 8 ? 'completed' : (statuses[age - 1] ?? 'completed'),
      fields: {},
      createdAt: now - age * age * day,
    };
  });
}
