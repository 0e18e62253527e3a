import { useEffect, useState } from 'react';
import { useHub } from '../../app-state/hub-scope.tsx';
import { ZvNativeFeedback } from '../../design/native-feedback.ts';
import { ZvPhotoScope } from '../../design/photos/photo-scope.tsx';
import { ZvAppearanceScope } from '../../design/theme/appearance-scope.tsx';
import { ZvToastHost } from '../../design/toasts/toast-host.tsx';
import { NativeFeedbackContext, useViewContext } from '../../design/use-view-context.tsx';
import { ZvCatalogInbox } from '../../features/catalog-exchange/view/catalog-inbox.tsx';
import { HomeWidgetHost } from '../../features/home-widgets/view/home-widget-host.tsx';
import { ZvInteractionHost } from '../../features/keyboard/view/interaction-host.tsx';
import { FirstCartOrderPrompt } from '../../features/push/view/first-cart-order-prompt.tsx';
import { DeviceProvider } from '../../toolkit/device.tsx';
import { type RouteFailure, RouteFailureContext } from '../../toolkit/pages/failure-boundary.tsx';
import { PageStack } from '../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { PageFailure } from './page-failure.tsx';
import { SupportLayer } from './support-layer.tsx';
import { UpdateLayer } from './update-layer.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** The root of everything that the shopper sees: the pages, and what lies around and over them. */
export function ZelvoraApp({ root }: { root: ZelvoraAppState }) {
  const { platform, images, appearance, gates } = root;
  const reducedMotion = useHub((hub) => hub.reducedMotion);
  const isLocked = useListenable(gates, (state) => state.isLocked);
  const [feedback] = useState(() => new ZvNativeFeedback(platform.channels));
  return (
    <DeviceProvider device={platform.device} reducedMotion={reducedMotion}>
      <ZvAppearanceScope notifier={appearance}>
        <NativeFeedbackContext value={feedback}>
          <ZvPhotoScope images={images} channels={platform.channels}>
            <ZvInteractionHost onSearch={root.search} enabled={!isLocked}>
              <UpdateLayer root={root}>
                <SupportLayer root={root}>
                  <ZvToastHost>
                    <RouteFailureContext value={drawFailure}>
                      <Pages root={root} />
                    </RouteFailureContext>
                    <Presence root={root} />
                  </ZvToastHost>
                </SupportLayer>
              </UpdateLayer>
            </ZvInteractionHost>
          </ZvPhotoScope>
        </NativeFeedbackContext>
      </ZvAppearanceScope>
    </DeviceProvider>
  );
}

function Pages({ root }: { root: ZelvoraAppState }) {
  const { gates, navigator } = root;
  const isInStore = useListenable(
    gates,
    ({ showsStore, isClear, support }) => showsStore && isClear && support === undefined,
  );
  return (
    <>
      <ZvCatalogInbox navigator={navigator} active={isInStore}>
        <HomeWidgetHost>
          <PageStack controller={navigator} />
        </HomeWidgetHost>
      </ZvCatalogInbox>
      <FirstCartOrderPrompt navigator={navigator} active={isInStore} />
    </>
  );
}

const drawFailure: RouteFailure = (route, retry) => <PageFailure route={route} retry={retry} />;

/** Tells the root screen's state when there is something to open pages and show messages in. */
function Presence({ root }: { root: ZelvoraAppState }) {
  const context = useViewContext();
  useEffect(() => root.attach(context), [root, context]);
  return null;
}
