import { createHash } from 'node:crypto';
import type { JsonObject, JsonValue } from '../../app/base/json.ts';
import type { ShopDatabase } from './shop-database.ts';

/** An idempotency key came again with other content. */
export class RequestIdReused extends Error {
  override readonly name = 'RequestIdReused';
}

/**
 * Idempotency keys: a write that arrives twice has one effect. The first answer to a key is stored in one
 * transaction with what the write changed, and every repetition gets that answer again.
 */
export class AnsweredRequests {
  private readonly _database: ShopDatabase;

  constructor(database: ShopDatabase) {
    this._database = database;
    database.define(`CREATE TABLE IF NOT EXISTS answered_requests (
      scope TEXT NOT NULL, id TEXT NOT NULL, content TEXT NOT NULL, answer TEXT NOT NULL,
      PRIMARY KEY (scope, id)) WITHOUT ROWID`);
  }

  /** The answer given to this id, if any. The scope keeps the routes (and accounts) apart. */
  find(scope: string, id: string): JsonObject | undefined {
    const row = this._database.one(
      'SELECT answer FROM answered_requests WHERE scope = ? AND id = ?',
      scope,
      id,
    );
    return row && (JSON.parse(String(row.answer)) as JsonObject);
  }

  /**
   * Runs `work` for the first request with this id and keeps its answer; later ones get the kept answer.
   * `content` is what must be the same in a repetition.
   */
  once(
    scope: string,
    id: string,
    content: JsonValue,
    work: () => JsonObject,
  ): { answer: JsonObject; repeated: boolean } {
    const digest = createHash('sha256').update(JSON.stringify(content)).digest('hex');
    return this._database.transaction(() => {
      const row = this._database.one(
        'SELECT content, answer FROM answered_requests WHERE scope = ? AND id = ?',
        scope,
        id,
      );
      if (row) {
        if (row.content !== digest) throw new RequestIdReused(id);
        return { answer: JSON.parse(String(row.answer)) as JsonObject, repeated: true };
      }
      const answer = work();
      this._database.run(
        'INSERT INTO answered_requests (scope, id, content, answer) VALUES (?, ?, ?, ?)',
        scope,
        id,
        digest,
        JSON.stringify(answer),
      );
      return { answer, repeated: false };
    });
  }
}
