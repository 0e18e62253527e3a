/*
 * Draws nothing itself. Once mounted, its effect builds a controller for the hub, puts it into the
 * hub's scope, where the settings card finds it, and passes on each resume; unmounting or another
 * hub undoes this.
 */
import { useEffect } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { onResume } from '../../../platform/follow-state.ts';
import { HomeWidgetController } from '../home-widget-controller.ts';
import { widgetScope } from './widget-scope.ts';

/** Feeds the widgets on the phone's home screen as long as it is there. */
export function HomeWidgetHost() {
  const hub = useAppState();
  useEffect(() => {
    const controller = new HomeWidgetController(hub);
    const scope = widgetScope(hub);
    scope.value = controller;
    const stopFollowing = onResume(hub.platform.device, () => controller.resumed());
    return () => {
      // The scope is emptied before disposal, so that no page is handed a controller that has
      // already ended.
      stopFollowing();
      scope.value = undefined;
      controller.dispose();
    };
  }, [hub]);
  return null;
}
