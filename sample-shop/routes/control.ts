/*
 * Lets a tester steer the running shop from outside. One table holds each possible change with a
 * line of usage and an action; `controlRoutes` makes a POST route of every entry, and `overview`
 * prints the same entries as help, so a new entry appears in both. An action checks its body,
 * calls the part of the shop concerned and throws `BadRequest` when it cannot go on. The answer to
 * a change carries the catalog revision and the event cursor as they stand afterwards.
 */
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
 * One entry of the table. The action returns nothing and is not awaited, so it must finish its
 * work, and throw its refusals, synchronously.
 */
interface Change {
  readonly usage: string;
  readonly act: (shop: Shop, body: JsonObject, request: ShopRequest) => void;
}

/** What can be done to the shop; `<…>` stands for a number. */
const changes: Readonly<Record<string, Change>> = {
  switches: {
    usage: '{"name": …, "times"?: n}; without times until turned off with 0',
    act: (shop, { name, times }) => {
      // Only switches that some part of the shop has declared are accepted, so a misspelt name is
      // an error and not a switch without effect.
      if (typeof name !== 'string' || !shop.switches.all.some((known) => known.name === name))
        throw new BadRequest(400, 'unknown_switch');
      shop.switches.set(name, typeof times === 'number' ? times : undefined);
    },
  },
  faults: {
    usage:
      '{"target": "POST /app-api/…*", "fault": {"kind": "delay", "ms": …} | {"kind": "refuse", "status": …} | {"kind": "drop-answer"} | {"kind": "break"} | {"kind": "cut-body", "bytes": …}, "times"?: n}',
    act: (shop, { target, fault, times }) => {
      // A target is a path, optionally after a method in capitals and a space: both "/app-api/x"
      // and "POST /app-api/x" pass.
      if (typeof target !== 'string' || !/^([A-Z]+ )?\//.test(target) || !isFault(fault))
        throw new BadRequest(400, 'invalid_fault');
      // Unlike a switch, a fault without `times` happens once.
      shop.faults.plan(target, fault, typeof times === 'number' ? times : 1);
    },
  },
  events: {
    usage: '{"kind": "product.updated", "data"?: {…}, "account"?: id of the one who hears it}',
    act: (shop, { kind, data, account }) => {
      if (typeof kind !== 'string') throw new BadRequest(400, 'invalid_event');
      // Without a numeric account the audience stays empty, so the event is not addressed to a
      // single account.
      const audience = typeof account === 'number' ? { account } : {};
      shop.events.publish(kind, isJsonObject(data) ? data : {}, audience);
    },
  },
  'products/<id>': {
    usage:
      '{"price"?, "regularPrice"?, "stock"?, "name"?, "photoRevision"?, "firstPhoto"?: 1 to 3} or {"removed": true}',
    act: ({ catalog }, body, request) => {
      const id = request.id();
      // The id of a model is as good as that of a product.
      if (!catalog.product(id) && !catalog.models.has(id)) throw new BadRequest(404, 'product_not_found');
      // Removal wins: other fields in the same body are then not read.
      if (body.removed === true) catalog.remove(id);
      else catalog.change(id, readOffer(body));
    },
  },
  'viewers/<product>': {
    usage: '{"guests": n}: so many look at it on the web site',
    act: (shop, { guests }, request) => {
      // Fractions are accepted and rounded down, so 2.7 guests become 2.
      if (typeof guests !== 'number' || !(guests >= 0)) throw new BadRequest(400, 'invalid_count');
      shop.viewers.setGuests(request.id(), Math.floor(guests));
    },
  },
  rates: {
    usage:
      '{"dollar"?: toman, "yuan"?: toman, "dollarStale"?: true, "yuanStale"?: true}: other exchange rates, or marks for review',
    act: (shop, body) => {
      const rates = Object.entries(body);
      // Rates must be positive whole numbers and marks booleans. Any other name fails, and a
      // single bad entry refuses the whole body before a rate is changed.
      const isRate = ([name, value]: [string, unknown]) =>
        name === 'dollar' || name === 'yuan'
          ? isInteger(value) && value > 0
          : (name === 'dollarStale' || name === 'yuanStale') && typeof value === 'boolean';
      // `every` is true for an empty list, hence the separate check of the length.
      if (rates.length === 0 || !rates.every(isRate)) throw new BadRequest(400, 'invalid_rate');
      setRates(shop, Object.fromEntries(rates));
    },
  },
  'orders/<id>': {
    usage: '{"status"?: "shipped", …}: the shop goes on with an order',
    act: (shop, body, request) => {
      if (!shop.orders.change(request.id(), body)) throw new BadRequest(404, 'order_not_found');
    },
  },
  'conversations/<id>': {
    usage: '{"answer"?: text, "status"?: "closed"}: the support answers in a conversation, or closes it',
    act: (shop, { answer, status }, request) => {
      // Copies a field only if it is text, so a value of another type counts as not given.
      const service = {
        ...(typeof answer === 'string' && { answer }),
        ...(typeof status === 'string' && { status }),
      };
      if (!shop.support.serve(request.id(), service)) throw new BadRequest(404, 'conversation_not_found');
    },
  },
  'requests/<id>': {
    usage: '{"status": "quoted"}: the shop goes on with a request',
    act: (shop, { status }, request) => {
      // A status that is not text is answered like an unknown request.
      if (typeof status !== 'string' || !shop.requests.setStatus(request.id(), status))
        throw new BadRequest(404, 'request_not_found');
    },
  },
  'request-forms': {
    usage: '{"forms": […]}: other forms for requests; {} brings back the usual ones',
    act: (shop, { forms }) => {
      // Anything but an array restores the usual forms, while `{"forms": []}` leaves none at all.
      // Entries that are not objects are dropped silently.
      shop.requests.forms = Array.isArray(forms) ? forms.filter(isJsonObject) : requestForms;
    },
  },
  'addresses/<account>': {
    usage:
      '{"id"?, "address": {…}}: another device of the account adds an address to the book, or changes one',
    act: ({ addressBooks }, { id, address }, request) => {
      const account = request.id();
      // An id that is not found does not lead to a refusal: the address is then added as a new
      // one.
      const known = typeof id === 'string' ? addressBooks.find(account, id) : undefined;
      // A write has to name the revision it builds on: that of the entry for a change, that of the
      // whole book for an addition. Reading it right here makes this writer an up-to-date device,
      // so that a client with an older revision is the one that runs into the conflict.
      const base = (known ?? addressBooks.document(account)).revision ?? null;
      const content = { base, address: isJsonObject(address) ? address : {} };
      const write = known
        ? { kind: 'change' as const, id: String(known.id), ...content }
        : { kind: 'add' as const, ...content };
      const { code } = addressBooks.write(account, randomUUID(), write);
      if (code) throw new BadRequest(422, String(code));
    },
  },
  'profiles/<account>': {
    usage: '{"billing"?: {…}, "shipping"?: {…}}: another device of the account changes its addresses',
    act: ({ accounts, events }, body, request) => {
      const account = request.id();
      // The new addresses are merged into the current profile and stored before the event goes
      // out. A client that reads its profile on hearing the event therefore finds them.
      accounts.updateProfile(account, changedAddresses(accounts.profile(account), body));
      events.publish('profile.updated', {}, { account });
    },
  },
  releases: {
    usage:
      '{"version": n, "minimum"?: n, "bytes"?: size of the package}: publishes a version of the application; older ones than the minimum are no longer served',
    act: (shop, { version, minimum, bytes }) => {
      const isVersion = (value: unknown) => isInteger(value) && value > 0 && value < 1_000_000;
      // The size may be left out; the upper bound is 256 MiB.
      const isSize = bytes === undefined || (isInteger(bytes) && bytes > 0 && bytes <= 268_435_456);
      // The bare `isInteger` looks redundant beside `isVersion`, but it narrows the type of
      // `version` for the calls below.
      if (
        !isInteger(version) ||
        !isVersion(version) ||
        !isSize ||
        (minimum !== undefined && !isVersion(minimum))
      )
        throw new BadRequest(400, 'invalid_release');
      shop.releases.publish(version, isInteger(bytes) ? bytes : undefined);
      // Replaces both limits together: publishing without a minimum also lifts one that was set
      // earlier.
      setSupportedVersions(shop, { latest: version, ...(isInteger(minimum) && { minimum }) });
    },
  },
  reset: {
    usage: '{}: no faults and no switches',
    // Changes to products, rates, orders and the like stay as they are.
    act: ({ faults, switches }) => {
      faults.clear();
      switches.clear();
    },
  },
};

/**
 * Test controls of the shop, for a person or a script on this machine: faults, switches, events and changes.
 * `GET /_shop` lists them. Only requests to the loopback address itself are served, and writes only as JSON:
 * a foreign web page cannot send that without a preflight request, which is refused.
 */
export function controlRoutes(shop: Shop): void {
  // Others get the same 404 as for a path that does not exist.
  shop.router.add('GET', '/_shop', (request) =>
    request.isLocal ? jsonAnswer(overview(shop)) : refusal(404, 'not_found'),
  );
  for (const [path, { act }] of Object.entries(changes)) {
    // The placeholder becomes the parameter that `request.id()` reads, whatever it is called in
    // the table: `viewers/<product>` is served as `/_shop/viewers/:id`.
    shop.router.add('POST', `/_shop/${path.replace(/<.+>/, ':id')}`, async (request) => {
      // Compares just the beginning, so that a charset may follow the type.
      if (!request.isLocal || !request.header('content-type').startsWith('application/json'))
        return refusal(404, 'not_found');
      act(shop, await request.json(), request);
      // Read after the action, so both values already include what it changed.
      return jsonAnswer({ revision: shop.catalog.revision, cursor: shop.events.cursor });
    });
  }
}

/**
 * Everything a tester needs to begin: sample ids, shoppers, coupons, the state of the switches and
 * the usage of each route. It is put together anew for each question, and the website link gets a
 * fresh random token of 32 hex digits every time.
 */
function overview(shop: Shop): JsonObject {
  return {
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
    routes: Object.fromEntries(
      Object.entries(changes).map(([path, { usage }]) => [`POST /_shop/${path}`, usage]),
    ),
  };
}

/**
 * Checks the kind and the one number that this kind needs; the range of the number is not looked
 * at. A "refuse" without a status is no fault, whereas "drop-answer" and "break" need nothing
 * more.
 */
function isFault(value: unknown): value is Fault {
  if (!isJsonObject(value)) return false;
  const { kind } = value;
  if (kind === 'delay') return typeof value.ms === 'number';
  if (kind === 'refuse') return typeof value.status === 'number';
  if (kind === 'cut-body') return typeof value.bytes === 'number';
  return kind === 'drop-answer' || kind === 'break';
}

/**
 * Takes over the fields that have the right type and passes over the others. `{"stock": 5,
 * "price": "x"}` changes the stock alone; `{"stock": "5"}` leaves nothing and is refused.
 */
function readOffer(body: JsonObject): Partial<Offer> {
  const offer: Partial<Offer> = {};
  if (typeof body.name === 'string') offer.name = body.name;
  if (typeof body.stock === 'number') offer.stock = body.stock;
  if (typeof body.photoRevision === 'number') offer.photoRevision = body.photoRevision;
  // Searching the list instead of testing the value gives the exact type 1, 2 or 3; any other
  // value yields `undefined` and is ignored.
  const first = ([1, 2, 3] as const).find((slot) => slot === body.firstPhoto);
  if (first) {
    // As another one of the shop's people would choose it.
    const choice = { default: first, order: [] };
    // With 2 the gallery starts with the second photo, but the card gets no default; with 1 or 3
    // both use the same choice.
    offer.photoRoles = { gallery: choice, card: first === 2 ? { default: null, order: [] } : choice };
  }
  for (const name of ['price', 'regularPrice'] as const) {
    const price = body[name];
    // A number sets the price, and null takes it away by storing `undefined` under its name.
    if (typeof price === 'number') offer[name] = price;
    else if (price === null) offer[name] = undefined;
  }
  // Counts names, not values, so `{"regularPrice": null}` is a valid change although its value is
  // undefined.
  if (Object.keys(offer).length === 0) throw new BadRequest(400, 'nothing_to_change');
  return offer;
}
