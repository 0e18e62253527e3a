import type { AppState } from '../../../app-state/app-state.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import type { HomeWidgetController } from '../home-widget-controller.ts';

const scopes = new WeakMap<AppState, ValueNotifier<HomeWidgetController | undefined>>();

/** Where every page of an application finds what feeds its widgets, which works beside the pages. */
export function widgetScope(hub: AppState): ValueNotifier<HomeWidgetController | undefined> {
  const known = scopes.get(hub);
  if (known) return known;
  const scope = new ValueNotifier<HomeWidgetController | undefined>(undefined);
  scopes.set(hub, scope);
  return scope;
}
