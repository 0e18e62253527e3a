import { useEffect, useState } from 'react';
import { useHub } from '../../app-state/hub-scope.tsx';
import { ZvNativeFeedback } from '../../design/native-feedback.ts';
import { ZvPhotoScope } from '../../design/photos/photo-scope.tsx';
import { ZvAppearanceScope } from '../../design/theme/appearance-scope.tsx';
import { ZvToastHost } from '../../design/toasts/toast-host.tsx';
import { NativeFeedbackContext, useViewContext } from '../../design/use-view-context.tsx';
import { DeviceProvider } from '../../toolkit/device.tsx';
import { type RouteFailure, RouteFailureContext } from '../../toolkit/pages/failure-boundary.tsx';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { PageStack } from '../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { SupportLayer } from './support-layer.tsx';
import { UpdateLayer } from './update-layer.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

const PageFailure = lazyScreen(async () => (await import('./page-failure.tsx')).PageFailure);
const Companions = lazyScreen(async () => (await import('./companions.tsx')).Companions);

/** The root of everything that the shopper sees: the pages, and what lies around and over them. */
export function ZelvoraApp({ root }: { root: ZelvoraAppState }) {
  const { platform, images, appearance, navigator } = root;
  const reducedMotion = useHub((hub) => hub.settings.reducedMotion);
  const services = useListenable(root.services, ({ value }) => value);
  const [feedback] = useState(() => new ZvNativeFeedback(platform.channels));
  return (
    <DeviceProvider device={platform.device} reducedMotion={reducedMotion}>
      <ZvAppearanceScope notifier={appearance}>
        <NativeFeedbackContext value={feedback}>
          <ZvPhotoScope images={images} channels={platform.channels} reconnect={root.hub.reconnectRevision}>
            <UpdateLayer root={root}>
              <SupportLayer root={root}>
                <ZvToastHost>
                  <RouteFailureContext value={drawFailure}>
                    <PageStack controller={navigator} />
                  </RouteFailureContext>
                  {/* Beside the pages, never around them: what comes later would build them anew. */}
                  {services && <Companions root={root} services={services} />}
                  <Presence root={root} />
                </ZvToastHost>
              </SupportLayer>
            </UpdateLayer>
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
