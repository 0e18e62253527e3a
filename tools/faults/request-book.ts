import { textForm } from '../../app/base/json.ts';
import type { Shop } from '../../sample-shop/shop.ts';
import type { FoundFault } from './ledger.ts';

interface SentRequest {
  readonly account: number;
  readonly file: Uint8Array | undefined;
}

/** Keeps books of the boards that shoppers have ordered, and compares them with what the shop has got. */
export class RequestBook {
  private readonly _shop: Shop;
  private readonly _accounts: readonly number[];
  /** By the board's name, which no other board has. */
  private readonly _sent = new Map<string, SentRequest>();

  constructor(shop: Shop, accounts: readonly number[]) {
    this._shop = shop;
    this._accounts = accounts;
  }

  get count(): number {
    return this._sent.size;
  }

  /** A request leaves the phone, perhaps not for the first time. */
  sent(board: string, request: SentRequest): void {
    this._sent.set(board, request);
  }

  /** Every board was ordered once, by whoever wanted it, and its file is whole. */
  compare(): FoundFault | undefined {
    const { requests } = this._shop;
    const made = this._accounts.flatMap((account) =>
      requests
        .all(account)
        .map(({ fields, upload }) => ({ account, board: textForm(fields.board_name), upload })),
    );
    const seen = new Set<string>();
    for (const { account, board, upload } of made) {
      const wanted = this._sent.get(board);
      if (seen.has(board) || wanted?.account !== account)
        return { kind: 'doubled', text: `${board} of ${account}` };
      seen.add(board);
      const file = upload === undefined ? Buffer.of() : requests.file(upload);
      if (Buffer.compare(file, wanted.file ?? Buffer.of()) !== 0)
        return { kind: 'lost', text: `the file of ${board} is another one` };
    }
    const missing = [...this._sent.keys()].find((board) => !seen.has(board));
    return missing === undefined ? undefined : { kind: 'lost', text: missing };
  }
}
