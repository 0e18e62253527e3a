import { randomBytes, randomUUID } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import { isInteger, isJsonObject, type JsonObject } from '../../app/base/json.ts';
import type { Offer } from '../catalog/shop-product.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import type { Fault } from '../state/faults.ts';
import { coupons } from '../state/order-draft.ts';
import { changedAddresses } from '../state/profile-addresses.ts';
import { requestForms } from '../state/request-forms.ts';
import { setSupportedVersions } from './client-support.ts';
import { setRates } from './rates.ts';

/**
 * The shop's back room, for a person or a script on this machine: faults, switches, events and changes.
 * `GET /_shop` tells what there is. Only a request to the loopback address itself is served, and a write
 * only as JSON, which no foreign web page can send without being asked first.
 */
export function controlRoutes(shop: Shop): void {
  const change = (path: string, act: (body: JsonObject, request: ShopRequest) => void) =>
    shop.router.add('POST', path, async (request) => {
      if (!request.isLocal || !request.header('content-type').startsWith('application/json'))
        return refusal(404, 'not_found');
      act(await request.json(), request);
      return jsonAnswer({ revision: shop.catalog.revision, cursor: shop.events.cursor });
    });

  shop.router.add('GET', '/_shop', (request) =>
    request.isLocal
      ? jsonAnswer({
          revision: shop.catalog.revision,
          cursor: shop.events.cursor,
          products: shop.catalog.list.length,
          examples: shop.catalog.examples,
          shoppers: shop.accounts.all,
          newShoppers: {
            '+98912…': 'any other phone opens a new account',
            '+98919…': 'the same, but nobody asks for names',
          },
          googleAccounts: shop.google.persons.map((person) => ({ ...person })),
          coupons: Object.keys(coupons),
          website: {
            link: `https://${buildSettings.storeHost}/shop/#zv-open=${randomBytes(16).toString('hex')}`,
            meaning: 'hands a visitor of the website over to the application; each link counts once',
            opened: shop.handedOver,
          },
          switches: shop.switches.all.map(({ name, meaning, left }) => ({ name, meaning, on: left > 0 })),
          routes: {
            'POST /_shop/switches': '{"name": …, "times"?: n}; without times until turned off with 0',
            'POST /_shop/faults':
              '{"target": "POST /app-api/…*", "fault": {"kind": "delay", "ms": …} | {"kind": "refuse", "status": …} | {"kind": "drop-answer"} | {"kind": "break"} | {"kind": "cut-body", "bytes": …}, "times"?: n}',
            'POST /_shop/events':
              '{"kind": "product.updated", "data"?: {…}, "account"?: id of the one who hears it}',
            'POST /_shop/products/<id>':
              '{"price"?, "regularPrice"?, "stock"?, "name"?, "photoRevision"?, "firstPhoto"?: 1 to 3} or {"removed": true}',
            'POST /_shop/viewers/<product>': '{"guests": n}: so many look at it on the web site',
            'POST /_shop/rates':
              '{"dollar"?: toman, "yuan"?: toman, "dollarStale"?: true, "yuanStale"?: true}: other exchange rates, or marks for review',
            'POST /_shop/orders/<id>': '{"status"?: "shipped", …}: the shop goes on with an order',
            'POST /_shop/conversations/<id>':
              '{"answer"?: text, "status"?: "closed"}: the support answers in a conversation, or closes it',
            'POST /_shop/requests/<id>': '{"status": "quoted"}: the shop goes on with a request',
            'POST /_shop/request-forms':
              '{"forms": […]}: other forms for requests; {} brings back the usual ones',
            'POST /_shop/addresses/<account>':
              '{"id"?, "address": {…}}: another device of the account adds an address to the book, or changes one',
            'POST /_shop/profiles/<account>':
              '{"billing"?: {…}, "shipping"?: {…}}: another device of the account changes its addresses',
            'POST /_shop/releases':
              '{"version": n, "minimum"?: n, "bytes"?: size of the package}: publishes a version of the application; older ones than the minimum are no longer served',
            'POST /_shop/reset': '{}: no faults and no switches',
          },
        })
      : refusal(404, 'not_found'),
  );

  change('/_shop/switches', ({ name, times }) => {
    if (typeof name !== 'string' || !shop.switches.all.some((known) => known.name === name))
      throw new BadRequest(400, 'unknown_switch');
    shop.switches.set(name, typeof times === 'number' ? times : undefined);
  });
  change('/_shop/faults', ({ target, fault, times }) => {
    if (typeof target !== 'string' || !/^([A-Z]+ )?\//.test(target) || !isFault(fault))
      throw new BadRequest(400, 'invalid_fault');
    shop.faults.plan(target, fault, typeof times === 'number' ? times : 1);
  });
  change('/_shop/events', ({ kind, data, account }) => {
    if (typeof kind !== 'string') throw new BadRequest(400, 'invalid_event');
    const audience = typeof account === 'number' ? { account } : {};
    shop.events.publish(kind, isJsonObject(data) ? data : {}, audience);
  });
  change('/_shop/products/:id', (body, request) => {
    const id = request.id();
    if (!shop.catalog.product(id) && !shop.catalog.models.has(id))
      throw new BadRequest(404, 'product_not_found');
    if (body.removed === true) shop.catalog.remove(id);
    else shop.catalog.change(id, readOffer(body));
  });
  change('/_shop/viewers/:id', ({ guests }, request) => {
    if (typeof guests !== 'number' || !(guests >= 0)) throw new BadRequest(400, 'invalid_count');
    shop.viewers.setGuests(request.id(), Math.floor(guests));
  });
  change('/_shop/rates', (body) => {
    const rates = Object.entries(body);
    const isRate = ([name, value]: [string, unknown]) =>
      name === 'dollar' || name === 'yuan'
        ? isInteger(value) && value > 0
        : (name === 'dollarStale' || name === 'yuanStale') && typeof value === 'boolean';
    if (rates.length === 0 || !rates.every(isRate)) throw new BadRequest(400, 'invalid_rate');
    setRates(shop, Object.fromEntries(rates));
  });
  change('/_shop/orders/:id', (body, request) => {
    if (!shop.orders.change(request.id(), body)) throw new BadRequest(404, 'order_not_found');
  });
  change('/_shop/conversations/:id', ({ answer, status }, request) => {
    const act = {
      ...(typeof answer === 'string' && { answer }),
      ...(typeof status === 'string' && { status }),
    };
    if (!shop.support.serve(request.id(), act)) throw new BadRequest(404, 'conversation_not_found');
  });
  change('/_shop/requests/:id', ({ status }, request) => {
    if (typeof status !== 'string' || !shop.requests.setStatus(request.id(), status))
      throw new BadRequest(404, 'request_not_found');
  });
  change('/_shop/request-forms', ({ forms }) => {
    shop.requests.forms = Array.isArray(forms) ? forms.filter(isJsonObject) : requestForms;
  });
  change('/_shop/addresses/:id', ({ id, address }, request) => {
    const account = request.id();
    const known = typeof id === 'string' ? shop.addressBooks.find(account, id) : undefined;
    const base = (known ?? shop.addressBooks.document(account)).revision ?? null;
    const content = { base, address: isJsonObject(address) ? address : {} };
    const write = known
      ? { kind: 'change' as const, id: String(known.id), ...content }
      : { kind: 'add' as const, ...content };
    const { code } = shop.addressBooks.write(account, randomUUID(), write);
    if (code) throw new BadRequest(422, String(code));
  });
  change('/_shop/profiles/:id', (body, request) => {
    const account = request.id();
    shop.accounts.updateProfile(account, changedAddresses(shop.accounts.profile(account), body));
    shop.events.publish('profile.updated', {}, { account });
  });
  change('/_shop/releases', ({ version, minimum, bytes }) => {
    const isVersion = (value: unknown) => isInteger(value) && value > 0 && value < 1_000_000;
    const isSize = bytes === undefined || (isInteger(bytes) && bytes > 0 && bytes <= 268_435_456);
    if (
      !isInteger(version) ||
      !isVersion(version) ||
      !isSize ||
      (minimum !== undefined && !isVersion(minimum))
    )
      throw new BadRequest(400, 'invalid_release');
    shop.releases.publish(version, isInteger(bytes) ? bytes : undefined);
    setSupportedVersions(shop, { latest: version, ...(isInteger(minimum) && { minimum }) });
  });
  change('/_shop/reset', () => {
    shop.faults.clear();
    shop.switches.clear();
  });
}

function isFault(value: unknown): value is Fault {
  if (!isJsonObject(value)) return false;
  const { kind } = value;
  if (kind === 'delay') return typeof value.ms === 'number';
  if (kind === 'refuse') return typeof value.status === 'number';
  if (kind === 'cut-body') return typeof value.bytes === 'number';
  return kind === 'drop-answer' || kind === 'break';
}

function readOffer(body: JsonObject): Partial<Offer> {
  const offer: Partial<Offer> = {};
  if (typeof body.name === 'string') offer.name = body.name;
  if (typeof body.stock === 'number') offer.stock = body.stock;
  if (typeof body.photoRevision === 'number') offer.photoRevision = body.photoRevision;
  const first = ([1, 2, 3] as const).find((slot) => slot === body.firstPhoto);
  if (first) {
    // As another one of the shop's people would choose it.
    const choice = { default: first, order: [] };
    offer.photoRoles = { gallery: choice, card: first === 2 ? { default: null, order: [] } : choice };
  }
  for (const name of ['price', 'regularPrice'] as const) {
    const price = body[name];
    if (typeof price === 'number') offer[name] = price;
    else if (price === null) offer[name] = undefined;
  }
  if (Object.keys(offer).length === 0) throw new BadRequest(400, 'nothing_to_change');
  return offer;
}
