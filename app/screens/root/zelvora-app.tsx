import { useEffect, useState } from 'react';
import { ZvAppearanceScope } from '../../design/appearance-scope.tsx';
import { ZvNativeFeedback } from '../../design/native-feedback.ts';
import { ZvPhotoScope } from '../../design/photos/photo-scope.tsx';
import { ZvToastHost } from '../../design/toasts/toast-host.tsx';
import { NativeFeedbackContext, useViewContext } from '../../design/use-view-context.tsx';
import { ZvInteractionHost } from '../../interaction/interaction-host.tsx';
import { DeviceProvider } from '../../toolkit/device.tsx';
import { type RouteFailure, RouteFailureContext } from '../../toolkit/failure-boundary.tsx';
import { PageStack } from '../../toolkit/page-stack-view.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { PageFailure } from '../page-failure.tsx';
import { SupportLayer } from './support-layer.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** The root of everything that the shopper sees: the pages, and what lies around and over them. */
export function ZelvoraApp({ root }: { root: ZelvoraAppState }) {
  const { hub, platform, images, appearance, gates, navigator } = root;
  const reducedMotion = useListenable(hub, (state) => state.reducedMotion);
  const isLocked = useListenable(gates, (state) => state.isLocked);
  const [feedback] = useState(() => new ZvNativeFeedback(platform.channels));
  return (
    <DeviceProvider device={platform.device} reducedMotion={reducedMotion}>
      <ZvAppearanceScope notifier={appearance}>
        <NativeFeedbackContext value={feedback}>
          <ZvPhotoScope images={images} channels={platform.channels}>
            <ZvInteractionHost onSearch={root.search} enabled={!isLocked}>
              <SupportLayer root={root}>
                <ZvToastHost>
                  <RouteFailureContext value={drawFailure}>
                    <PageStack controller={navigator} />
                  </RouteFailureContext>
                  <Presence root={root} />
                </ZvToastHost>
              </SupportLayer>
            </ZvInteractionHost>
          </ZvPhotoScope>
        </NativeFeedbackContext>
      </ZvAppearanceScope>
    </DeviceProvider>
  );
}

const drawFailure: RouteFailure = (route, retry) => <PageFailure route={route} retry={retry} />;

/** Tells the root screen's state when there is something to open pages and show messages in. */
function Presence({ root }: { root: ZelvoraAppState }) {
  const context = useViewContext();
  useEffect(() => root.attach(context), [root, context]);
  return null;
}
