import type { AppState } from '../../../app-state/app-state.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import type { HomeWidgetController } from '../home-widget-controller.ts';

const scopes = new WeakMap<AppState, ValueNotifier<HomeWidgetController | undefined>>();

/** Registry of the widget controllers, one for each hub: they work beside the pages, which find them here. */
export function widgetScope(hub: AppState): ValueNotifier<HomeWidgetController | undefined> {
  const known = scopes.get(hub);
  if (known) return known;
  const scope = new ValueNotifier<HomeWidgetController | undefined>(undefined);
  scopes.set(hub, scope);
  return scope;
}
