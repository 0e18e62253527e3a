/*
 * Builds the services that the shop's features share and holds them for as long as the shop is
 * open. The constructor makes the database first and passes it, the clock and earlier services on
 * to those that depend on them. Features then add routes, offers and endings from outside. Offers
 * are turned into the bootstrap document on each read, and endings run when the shop closes.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Clock } from '../app/base/clock.ts';
import type { JsonObject } from '../app/base/json.ts';
import { Catalog } from './catalog/catalog.ts';
import { Listing } from './catalog/listing.ts';
import { Router } from './http/router.ts';
import { SocketGate } from './http/socket-gate.ts';
import { Pictures } from './media/pictures.ts';
import { Accounts } from './state/accounts.ts';
import { AddressBooks } from './state/address-books.ts';
import { AnsweredRequests } from './state/answered-requests.ts';
import { Carts } from './state/carts.ts';
import { ContentRequests } from './state/content-requests.ts';
import { CustomRequests } from './state/custom-requests.ts';
import { Faults } from './state/faults.ts';
import { GoogleAccounts } from './state/google-accounts.ts';
import { Inbox } from './state/inbox.ts';
import { MessengerBots } from './state/messenger-bots.ts';
import { Orders } from './state/orders.ts';
import { OwnershipProofs } from './state/ownership-proofs.ts';
import { PhoneCodes } from './state/phone-codes.ts';
import { PushInstallations } from './state/push-installations.ts';
import { Releases } from './state/releases.ts';
import { Settings } from './state/settings.ts';
import { ShopDatabase } from './state/shop-database.ts';
import { ShopEvents } from './state/shop-events.ts';
import { Support } from './state/support.ts';
import { Switches } from './state/switches.ts';
import { TextMessages } from './state/text-messages.ts';
import { Viewers } from './state/viewers.ts';

export interface ShopSettings {
  readonly clock: Clock;
  readonly products: number;
  readonly seed: string;
  /** Keeps state and pictures over a restart. */
  readonly folder: string | undefined;
}

/** What a feature adds to the bootstrap document. */
export interface Offer {
  readonly capabilities?: JsonObject;
  readonly endpoints?: JsonObject;
  /** Members of the document itself. */
  readonly members?: JsonObject;
}

/**
 * The services that features share. A feature is a function that takes the shop and registers its routes,
 * sockets, switches and offers; `server.ts` lists them.
 */
export class Shop {
  readonly clock: Clock;
  readonly database: ShopDatabase;
  readonly settings: Settings;
  /**
   * One instance for the carts, address books, support and custom requests, which all receive it
   * in the constructor.
   */
  readonly answered: AnsweredRequests;
  readonly events: ShopEvents;
  readonly catalog: Catalog;
  readonly listing: Listing;
  readonly accounts: Accounts;
  readonly proofs: OwnershipProofs;
  readonly carts: Carts;
  readonly inbox: Inbox;
  readonly pushInstallations: PushInstallations;
  readonly orders: Orders;
  readonly addressBooks: AddressBooks;
  readonly support: Support;
  readonly contentRequests: ContentRequests;
  readonly requests: CustomRequests;
  readonly pictures: Pictures;
  readonly releases: Releases;
  readonly viewers: Viewers;
  /**
   * The router, the socket gate, the faults, the switches and the text messages take neither
   * database nor clock, so they are made before the constructor's body runs.
   */
  readonly router = new Router();
  readonly sockets = new SocketGate();
  readonly faults = new Faults();
  readonly switches = new Switches();
  readonly textMessages = new TextMessages();
  /** The visitors of the website for whom the application has opened, by the names in their links. */
  readonly handedOver: string[] = [];
  readonly phoneCodes: PhoneCodes;
  readonly google: GoogleAccounts;
  readonly bots: MessengerBots;
  private readonly _offers: (() => Offer)[] = [];
  private readonly _endings: (() => void)[] = [];

  /**
   * The order follows the dependencies: events before the catalog, the catalog and inbox before
   * orders, settings before releases. A service moved above one that it takes would be handed
   * `undefined`.
   */
  constructor({ clock, products, seed, folder }: ShopSettings) {
    this.clock = clock;
    // The folder has to exist before the database opens a file in it. `recursive` creates missing
    // parents and accepts a folder that is already there, as on a restart.
    if (folder) mkdirSync(folder, { recursive: true });
    // Without a folder no path is passed on, and the same goes for the pictures below.
    this.database = new ShopDatabase(folder && join(folder, 'shop.db'));
    this.settings = new Settings(this.database);
    this.answered = new AnsweredRequests(this.database);
    this.events = new ShopEvents(this.database, clock);
    this.catalog = new Catalog(seed, products, this.database, this.events);
    this.listing = new Listing(this.catalog);
    this.accounts = new Accounts(this.database, clock);
    this.proofs = new OwnershipProofs(clock);
    this.carts = new Carts(this.database, this.answered, this.catalog, this.events);
    this.inbox = new Inbox(this.database, clock);
    this.pushInstallations = new PushInstallations(this.database, this.events);
    this.orders = new Orders(this.database, clock, this.catalog, this.events, this.inbox);
    this.addressBooks = new AddressBooks(this.database, this.answered);
    this.support = new Support(this.database, this.answered, this.events, clock);
    this.requests = new CustomRequests(this.database, this.answered, clock);
    this.contentRequests = new ContentRequests(this.database, clock);
    this.pictures = new Pictures(folder && join(folder, 'pictures'));
    this.releases = new Releases(this.settings);
    this.viewers = new Viewers(clock);
    // Receives the shop while it is still being built, so its constructor can count only on the
    // fields set above; `google` and `bots` are not there yet.
    this.phoneCodes = new PhoneCodes(this);
    this.google = new GoogleAccounts(this.database, clock);
    this.bots = new MessengerBots(clock);
  }

  /** Adds to the bootstrap document; the function is asked for every document. */
  offer(offer: () => Offer): void {
    this._offers.push(offer);
  }

  /** The bootstrap document: what every feature offers, put together. */
  get bootstrap(): JsonObject {
    // Each offer is called once for a document and then merged in three passes. Viewer presence
    // offers only `{ capabilities: { viewer_presence: true } }`; its missing endpoints and members
    // are `undefined`, which `Object.assign` passes over. Where two features give the same key,
    // the one installed later wins. Members are spread last, so one named `capabilities` or
    // `endpoints` would replace the merged object.
    const offers = this._offers.map((offer) => offer());
    return {
      capabilities: Object.assign({}, ...offers.map((offer) => offer.capabilities)) as JsonObject,
      endpoints: Object.assign({}, ...offers.map((offer) => offer.endpoints)) as JsonObject,
      ...(Object.assign({}, ...offers.map((offer) => offer.members)) as JsonObject),
    };
  }

  /** Runs when the shop closes: ends timers and open streams. */
  atEnd(end: () => void): void {
    this._endings.push(end);
  }

  /**
   * The features' endings run first, in the order in which they were added, while all services are
   * still open. The database goes last, so whatever closes before it can still read and write.
   */
  close(): void {
    for (const end of this._endings) end();
    this.viewers.close();
    this.support.close();
    this.sockets.close();
    this.database.close();
  }
}
