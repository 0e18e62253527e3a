import { FormatError } from '../../base/errors.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import {
  type ExchangeBatch,
  type ExchangeLine,
  exchangeKinds,
  greatestProductId,
  isExchangeSku,
  longestPayload,
  mostLines,
  payloadOf,
} from './exchange-batch.ts';
import { exchangeIdOf, isEnvelope, isPairingCode } from './exchange-codes.ts';

const channel = 'zelvora/line-exchange';

/**
 * Passes a list from phone to phone by QR codes that they show each other. The phone's own system encrypts and
 * decrypts; what goes to it and what comes back is validated here. Its failures reach the caller as they are.
 */
export class LineExchange {
  private readonly _channels: Pick<Channels, 'invoke'>;

  constructor(channels: Pick<Channels, 'invoke'>) {
    this._channels = channels;
  }

  /** When the exchange of a pairing code or an envelope ends, in milliseconds since 1970. */
  static expiresAt(code: string): number {
    if (!isPairingCode(code) && !isEnvelope(code)) throw new FormatError('invalid_packet');
    return Number.parseInt(exchangeIdOf(code).slice(0, 8), 16) * 1000;
  }

  /** Begins to receive; gives the code to show to the sender. */
  async createPairing(): Promise<string> {
    const pairing = textOf(await this._channels.invoke(channel, 'createPairing'));
    if (pairing === undefined || !isPairingCode(pairing)) throw new FormatError('invalid_pairing');
    return pairing;
  }

  /** Gives the envelope that only the phone with this pairing code can open. */
  async seal(pairing: string, batch: ExchangeBatch): Promise<string> {
    const { lines } = batch;
    const isSendable =
      lines.length >= 1 && lines.length <= mostLines && lines.every(({ sku }) => isExchangeSku(sku));
    if (!isPairingCode(pairing) || !isSendable) throw new FormatError('invalid_transfer');
    const payload = payloadOf(batch);
    LineExchange._decode(payload); // what the other phone would refuse is not sent
    const envelope = textOf(await this._channels.invoke(channel, 'seal', { pairing, payload }));
    if (envelope === undefined || !isEnvelope(envelope) || exchangeIdOf(envelope) !== exchangeIdOf(pairing)) {
      throw new FormatError('invalid_reply');
    }
    return envelope;
  }

  /** Opens what was sealed for this phone's pairing code. */
  async open(envelope: string): Promise<ExchangeBatch> {
    if (!isEnvelope(envelope)) throw new FormatError('invalid_reply');
    const payload = textOf(await this._channels.invoke(channel, 'open', envelope));
    if (payload === undefined) throw new FormatError('invalid_payload');
    return LineExchange._decode(payload);
  }

  /** The phone's present exchange is over. */
  async close(): Promise<void> {
    await this._channels.invoke(channel, 'close');
  }

  private static _decode(payload: string): ExchangeBatch {
    if (payload.length > longestPayload) throw new FormatError('packet_size');
    const [first, ...rows] = payload.split('\n');
    const kind = exchangeKinds.find((name) => name === first);
    if (!kind || rows.length < 1 || rows.length > mostLines) throw new FormatError('invalid_lines');
    const known = new Set<number>();
    const lines = rows.map((row): ExchangeLine => {
      const parts = /^([1-9][0-9]{0,9}):([A-Za-z0-9._-]{0,32}):([1-9][0-9]{0,3})$/.exec(row);
      if (!parts) throw new FormatError('invalid_line');
      const [, id, sku = '', quantity] = parts;
      const productId = Number(id);
      if (productId > greatestProductId || known.has(productId)) throw new FormatError('invalid_product');
      known.add(productId);
      return { productId, sku, quantity: Number(quantity) };
    });
    return { kind, lines };
  }
}

/** The text that the phone has answered with, if it has answered. */
function textOf(reply: HostValue): string | undefined {
  if (reply === null) return undefined;
  if (typeof reply !== 'string') throw new TypeError('The phone did not answer with a text');
  return reply;
}
