import type { AppState } from '../../../app-state/app-state.ts';
import { buildSettings } from '../../../base/build-settings.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { encodePath, Uri } from '../../../base/uri.ts';
import type { Product } from '../../../domain/product.ts';

/** Named as its form is; its address stands in the shop's endpoints under the same name. */
export type RequestForm = 'pcb' | 'foreign';

export interface CarouselActions {
  openForm(form: RequestForm): void;
  openProduct(product: Product): void;
}

const forms: readonly RequestForm[] = ['pcb', 'foreign'];

/** What a touch on a banner does; nothing when it leads out of the shop, or to what the application doesn't know. */
export function carouselAction(
  { url }: JsonObject,
  hub: Pick<AppState, 'endpoint' | 'capability' | 'knownProducts'>,
  { openForm, openProduct }: CarouselActions,
): (() => void) | undefined {
  const target = Uri.parse(textForm(url));
  if (target?.scheme !== 'https' || target.host !== buildSettings.storeHost) return undefined;
  const path = pathOf(target);
  if (!path) return undefined;
  const leadsTo = (address: string) => pathOf(Uri.parse(address)) === path;
  const form = forms.find((name) => leadsTo(hub.endpoint(name) ?? ''));
  if (form && hub.capability('native_forms')) return () => openForm(form);
  // There are thousands of products, and hardly any has the path in its link.
  const spellings = [path, encodePath(path)].map((spelling) => spelling.toLowerCase());
  for (const product of hub.knownProducts.values()) {
    const link = product.link.toLowerCase();
    if (spellings.some((spelling) => link.includes(spelling)) && leadsTo(product.link)) {
      return () => openProduct(product);
    }
  }
  return undefined;
}

/** Decoded, since browsers, people and the shop escape Persian letters each in their own way. */
function pathOf(uri: Uri | undefined): string | undefined {
  return uri?.pathSegments?.join('/');
}
