import type { AppState } from '../../app-state/app-state.ts';
import { buildSettings } from '../../base/build-settings.ts';
import { type JsonObject, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import type { Product } from '../../domain/product.ts';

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
  const leadsTo = (address: string) => address !== '' && Uri.parse(address)?.path === target.path;
  const form = forms.find((name) => leadsTo(hub.endpoint(name) ?? ''));
  if (form && hub.capability('native_forms')) return () => openForm(form);
  for (const product of hub.knownProducts.values()) {
    // There are thousands, and hardly any has the path in its link.
    if (product.link.includes(target.path) && leadsTo(product.link)) return () => openProduct(product);
  }
  return undefined;
}
