import type { Clock } from '../base/clock.ts';
import type { Uri } from '../base/uri.ts';
import type { CatalogQuery } from '../domain/catalog-query.ts';
import type { Category } from '../domain/category.ts';
import type { Product } from '../domain/product.ts';
import type { StoreLink } from '../domain/store-link.ts';
import type { AddressLocation } from '../features/addresses/address-location.ts';
import type { AddressMapConfig } from '../features/addresses/address-map-config.ts';
import type { ProductGalleryInputs } from '../features/gallery/product-gallery-inputs.ts';
import type { Order } from '../features/orders/order.ts';
import type { AuthController } from '../features/sign-in/auth-controller.ts';
import type { PendingPhoneSignIn } from '../features/sign-in/pending-phone-sign-in.ts';
import type { ProductOpener, ProductStory } from '../features/stories/product-story.ts';
import type { BackgroundUpdateController } from '../features/updates/background-update-controller.ts';

/** Every page, sheet and dialog that is opened from outside its own feature, with what it needs besides the hub. */
export type Page =
  | {
      readonly kind: 'product';
      /** The list among which the shopper can turn. */
      readonly products: readonly Product[];
      readonly initialIndex?: number;
      /** "models" or "gallery": where the page begins. */
      readonly initialSection?: string | undefined;
      /** Told whenever the shopper has turned to another product of the list. */
      readonly follow?: ((index: number) => void) | undefined;
    }
  /** The photos of a product, as large as the screen; see `showProductGallery`. */
  | ({ readonly kind: 'gallery' } & ProductGalleryInputs)
  | {
      readonly kind: 'storeLink';
      readonly link: StoreLink;
      /** Where a product page begins: "models" or "gallery". */
      readonly productSection?: string;
      /** Leads to the cart when a checkout link finds it not ready. */
      readonly onOpenCart?: () => void;
    }
  | { readonly kind: 'categories'; readonly onChoose: (category: Category) => void }
  | { readonly kind: 'filters'; readonly onApply: (query: CatalogQuery) => void }
  | {
      readonly kind: 'stories';
      readonly stories: readonly ProductStory[];
      readonly index: number;
      readonly openProduct: ProductOpener;
      readonly clock?: Clock;
    }
  | { readonly kind: 'comparison' }
  | { readonly kind: 'rates' }
  | { readonly kind: 'businessInfo'; readonly section: 'about' | 'contact' }
  | { readonly kind: 'settings' }
  | { readonly kind: 'network' }
  /** The connection with another application on this phone. */
  | { readonly kind: 'pairing' }
  | {
      readonly kind: 'login';
      /** For signing in to another account: the present one stays open until that is done. */
      readonly replacing?: boolean;
    }
  /** Proves a phone and links it to the signed-in account; the result is true when that, or a way around it, is done. */
  | {
      readonly kind: 'phoneVerification';
      /** Signs in to the account that the phone belongs to; true when that is done. */
      readonly onSignInPhone?: ((phone: string) => Promise<boolean>) | undefined;
      /** Makes one account of the two; true when they are one. */
      readonly onMerge?: (() => Promise<boolean>) | undefined;
      /** The phone is proved for a merge of accounts, which settles by itself whose it is. */
      readonly mergeReview?: boolean;
      readonly initialPhone?: string | undefined;
    }
  /** Signs in to the account of one phone, while the present one stays open; see `showPhoneAccountSignIn`. */
  | {
      readonly kind: 'phoneAccountSignIn';
      readonly auth: AuthController;
      readonly pending: PendingPhoneSignIn;
    }
  /** Makes one account of the signed-in one and that of a phone; the result is true when they are one. */
  | { readonly kind: 'accountMerge' }
  | { readonly kind: 'profile' }
  /** The devices on which the account is open. */
  | { readonly kind: 'sessions' }
  /** Where the account keeps its addresses; the section counts when the shop has no address book. */
  | { readonly kind: 'addresses'; readonly section: 'billing' | 'shipping' }
  /** The address book to choose from; see `chooseSavedAddress`. */
  | { readonly kind: 'addressChoice'; readonly addressMap: AddressMapConfig | undefined }
  /** The map on which the point of an address is chosen; see `pickAddressLocation`. */
  | {
      readonly kind: 'addressLocation';
      readonly addressMap: AddressMapConfig | undefined;
      readonly initial: AddressLocation | undefined;
    }
  /** A public document of another site, such as a maker's data sheet. */
  | { readonly kind: 'reference'; readonly uri: Uri; readonly title: string }
  | { readonly kind: 'orders' }
  /** One order, with the session whose list it comes from. */
  | { readonly kind: 'order'; readonly order: Order; readonly sessionId: string | undefined }
  /** The order that a notice points to, with the session that was told of it. */
  | {
      readonly kind: 'linkedOrder';
      /** Decimal digits. */
      readonly orderId: string;
      readonly linkedSession?: string | undefined;
    }
  | { readonly kind: 'checkout' }
  /** The shop's web page on which an order is paid. See `payOrder`. */
  | { readonly kind: 'payment'; readonly order: Order }
  /** The account's notifications, one of them marked. */
  | { readonly kind: 'notifications'; readonly eventId?: string | undefined }
  | { readonly kind: 'messages' }
  | { readonly kind: 'requestForm'; readonly form: 'pcb' | 'foreign' }
  | { readonly kind: 'requestHistory' }
  /** The files that the shopper downloads. */
  | { readonly kind: 'transfers' }
  /** The page of the application's own updates; with a digest, its download begins. */
  | {
      readonly kind: 'update';
      /** Where releases are announced. */
      readonly manifestUri?: string | undefined;
      /** None where the update service is not there yet. */
      readonly controller: Readonly<BackgroundUpdateController> | undefined;
      readonly selectedSha?: string | undefined;
    };

export type PageKind = Page['kind'];
export type PageOf<Kind extends PageKind> = Extract<Page, { readonly kind: Kind }>;

/** The private pages. Each stands in a `SessionGuard`; `openPrivate` has the shopper sign in first. */
export const accountPages = [
  'addressChoice',
  'addressLocation',
  'addresses',
  'checkout',
  'linkedOrder',
  'messages',
  'notifications',
  'order',
  'orders',
  'phoneVerification',
  'profile',
  'requestForm',
  'requestHistory',
  'sessions',
] as const satisfies readonly PageKind[];

export type AccountPage = PageOf<(typeof accountPages)[number]>;
