import {
  createCipheriv,
  createDecipheriv,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  type KeyObject,
  randomBytes,
} from 'node:crypto';
import { objectMap, textForm } from '../../app/base/json.ts';
import { HostError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

interface Pairing {
  /** 4 bytes of seconds since 1970, when it ends, and 12 of chance. */
  readonly id: Buffer;
  readonly privateKey: KeyObject;
  readonly publicKey: Buffer;
}

/** Clocks of two phones differ; what lives longer than 180 seconds by the sender's clock is refused. */
const lifeSeconds = 150;
const keyBytes = 32;
const nonceBytes = 12;
const tagBytes = 16;
const pairingCode = /^zvpair:([a-f0-9]{32}):([a-f0-9]{64})$/;
const envelopeCode = /^zvdata:([a-f0-9]{32}):([A-Za-z0-9_-]{40,1400})$/;

/**
 * End-to-end encryption of lists for one other phone: whoever sees both codes can't read them. A pairing opens one
 * envelope, once, in its time.
 */
export function lineExchange({ channels }: Host) {
  let current: Pairing | undefined;

  return channels.answer('zelvora/line-exchange', {
    createPairing: (_, page) => {
      const pairing = createPairing();
      current = pairing;
      void page.closed.then(() => {
        if (current === pairing) current = undefined;
      });
      return `zvpair:${pairing.id.toString('hex')}:${pairing.publicKey.toString('hex')}`;
    },
    seal: (argument) => {
      const { pairing, payload } = objectMap(argument);
      const [, id = '', receiver = ''] = pairingCode.exec(textForm(pairing)) ?? [];
      if (id === '' || isOver(Buffer.from(id, 'hex'))) throw new HostError('expired');
      const sealed = seal(Buffer.from(id, 'hex'), Buffer.from(receiver, 'hex'), textForm(payload));
      return `zvdata:${id}:${sealed.toString('base64url')}`;
    },
    open: (envelope) => {
      const pairing = current;
      current = undefined; // there is no second try
      const [, id, sealed = ''] = envelopeCode.exec(textForm(envelope)) ?? [];
      if (!pairing || pairing.id.toString('hex') !== id || isOver(pairing.id)) return null;
      return open(pairing, Buffer.from(sealed, 'base64url'));
    },
    close: () => {
      current = undefined;
      return null;
    },
  });
}

function createPairing(): Pairing {
  const { privateKey, publicKey } = generateKeyPairSync('x25519');
  const end = Buffer.alloc(4);
  end.writeUInt32BE(Math.floor(Date.now() / 1000) + lifeSeconds);
  return { id: Buffer.concat([end, randomBytes(12)]), privateKey, publicKey: bytesOf(publicKey) };
}

function isOver(id: Buffer): boolean {
  return id.readUInt32BE() * 1000 <= Date.now();
}

function seal(id: Buffer, receiver: Buffer, payload: string): Buffer {
  const { privateKey, publicKey } = generateKeyPairSync('x25519');
  const sender = bytesOf(publicKey);
  const nonce = randomBytes(nonceBytes);
  const cipher = createCipheriv('aes-256-gcm', commonKey(privateKey, receiver, id, sender, receiver), nonce);
  cipher.setAAD(id);
  const text = Buffer.concat([cipher.update(payload, 'utf8'), cipher.final()]);
  return Buffer.concat([sender, nonce, text, cipher.getAuthTag()]);
}

/** Nothing for what was not sealed for this pairing, or was changed on its way. */
function open({ id, privateKey, publicKey }: Pairing, sealed: Buffer): string | null {
  const sender = sealed.subarray(0, keyBytes);
  const nonce = sealed.subarray(keyBytes, keyBytes + nonceBytes);
  const text = sealed.subarray(keyBytes + nonceBytes, -tagBytes);
  try {
    const key = commonKey(privateKey, sender, id, sender, publicKey);
    const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: tagBytes });
    decipher.setAAD(id);
    decipher.setAuthTag(sealed.subarray(-tagBytes));
    return Buffer.concat([decipher.update(text), decipher.final()]).toString('utf8');
  } catch {
    return null; // a wrong key, a wrong seal or none at all: none of them is an envelope for this phone
  }
}

function commonKey(own: KeyObject, other: Buffer, id: Buffer, sender: Buffer, receiver: Buffer): Buffer {
  const publicKey = createPublicKey({
    key: { kty: 'OKP', crv: 'X25519', x: other.toString('base64url') },
    format: 'jwk',
  });
  const secret = diffieHellman({ privateKey: own, publicKey });
  const purpose = Buffer.concat([Buffer.from('zelvora line exchange'), sender, receiver]);
  return Buffer.from(hkdfSync('sha256', secret, id, purpose, 32));
}

function bytesOf(key: KeyObject): Buffer {
  return Buffer.from(key.export({ format: 'jwk' }).x ?? '', 'base64url');
}
