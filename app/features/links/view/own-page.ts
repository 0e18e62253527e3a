import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import { StateError } from '../../../base/errors.ts';
import { isFilledObject } from '../../../base/json.ts';
import type { StoreLink, StoreLinkKind } from '../../../domain/store-link.ts';

/** The links to pages that are the same for every shopper who may see them. */
type OwnKind = Extract<
  StoreLinkKind,
  | 'orders'
  | 'profile'
  | 'addresses'
  | 'contact'
  | 'about'
  | 'settings'
  | 'compare'
  | 'pcbRequest'
  | 'importRequest'
  | 'support'
>;

/** Why a link can't be shown, in words for the shopper; `retry` tells whether another attempt makes sense. */
export class LinkNotice extends Error {
  readonly retry: boolean;

  constructor(message: string, retry: boolean) {
    super(message);
    this.retry = retry;
  }
}

const publicOnly = 'می‌توانید به فروشگاه برگردید و محصولات را ببینید.';
const noMessages = 'پیام‌های پشتیبانی در حال حاضر در نسخه فروشگاه در دسترس نیست.';

/** Fails when the shop doesn't offer what the link shows, whoever asks. */
export function checkOffer(hub: AppState, link: StoreLink): void {
  const { kind } = link;
  if (!hub.auth.privateContextAllowed && (link.private || kind === 'login')) {
    throw new LinkNotice(publicOnly, false);
  }
  const isRequest = kind === 'pcbRequest' || kind === 'importRequest';
  if (isRequest && !hub.capability('native_forms')) throw new StateError('Requests unavailable');
  if (kind === 'support' && !hub.capability('native_messages')) throw new LinkNotice(noMessages, true);
}

/** The page to which a link of this kind leads. */
export function ownPage(hub: AppState, kind: OwnKind, { section }: StoreLink): Page {
  switch (kind) {
    case 'contact':
    case 'about':
      if (!isFilledObject(hub.bootstrap.business)) throw new StateError('Business information unavailable');
      return { kind: 'businessInfo', section: kind };
    case 'addresses':
      return { kind, section };
    case 'compare':
      return { kind: 'comparison' };
    case 'pcbRequest':
      return { kind: 'requestForm', form: 'pcb' };
    case 'importRequest':
      return { kind: 'requestForm', form: 'foreign' };
    case 'support':
      return { kind: 'messages' };
    default:
      return { kind };
  }
}
