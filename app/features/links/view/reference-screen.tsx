/*
 * Shows one outside document under an app bar, with its host, its progress and either a message or
 * a spinner where there is no document to see. ReferenceScreenState makes the decisions; the
 * screen builds it with the platform's web views, has it opened, and draws again from what it
 * reports. Back steps go through the state first, whereas the close button closes the route
 * directly.
 */
import { useLayoutEffect, useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import type { Uri } from '../../../base/uri.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import type { WebView } from '../../../platform/platform.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useBackGuard, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './reference-screen.module.css';
import { ReferenceScreenState } from './reference-screen-state.ts';

/** One public document of another site, without a way to the account or to anything else on the phone. */
export function ReferenceScreen({ uri, title }: { uri: Uri; title: string }) {
  const { webViews } = useAppState().platform;
  const context = useViewContext();
  const { route } = useRoute();
  const close = () => void route?.close();
  const state = usePageData(
    () =>
      new ReferenceScreenState({
        uri,
        webViews,
        close,
        onRefused: () =>
          ZvToast.show(context, 'این پیوند خارج از مرجع فعلی است.', {
            kind: 'warning',
            key: 'refused-reference',
          }),
      }),
    (state) => void state.open(),
    [],
  );
  // Returns whether the document had a step to take back. back() changes canGoBack only after an
  // await, so the value returned is the one just acted on.
  useBackGuard(() => {
    if (state.canGoBack) void state.back();
    return state.canGoBack;
  });
  // `view` and `error` can both be set: heal() keeps the old message while a new view loads, and
  // the document is then mounted but hidden.
  const { view, error, progress, canRetry } = useListenable(state);
  return (
    <div className={styles.page}>
      <AppBar
        leading={
          <IconButton icon="arrow_back" label="برگشتن" data-repeats onClick={() => void state.back()} />
        }
        title={<span className={styles.title}>{title}</span>}
        actions={<IconButton icon="close" label="بستن مرجع" onClick={close} />}
      />
      <div className={styles.host}>
        <Icon name="public" size={16} />
        <bdi dir="ltr">{uri.host}</bdi>
      </div>
      <PageProgress
        busy={progress < 100 && error === undefined}
        value={progress / 100}
        label="در حال دریافت مرجع"
      />
      {error !== undefined && (
        <div className={styles.failed} role="alert">
          <ZvEmpty
            icon="draft"
            title="مرجع محصول"
            message={error}
            {...(canRetry && { actionLabel: 'تلاش دوباره', onAction: () => void state.open() })}
          />
        </div>
      )}
      {view && <Document view={view} title={title} isHidden={error !== undefined} />}
      {!view && error === undefined && (
        <div className={styles.failed}>
          <ZvSpinner size={36} label="در حال باز کردن مرجع" />
        </div>
      )}
    </div>
  );
}

function Document({ view, title, isHidden }: { view: WebView; title: string; isHidden: boolean }) {
  const place = useRef<HTMLDivElement>(null);
  // What show() returns is the effect's cleanup, so a view is taken out of the place on unmount or
  // before another attempt's view is shown there.
  useLayoutEffect(() => (place.current ? view.show(place.current) : undefined), [view]);
  // React would write `false` as data-hidden="false", which still counts as present; undefined
  // leaves the attribute out.
  const hidden = isHidden || undefined;
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the page inside takes the name
  return <div ref={place} className={styles.document} data-hidden={hidden} aria-label={title} />;
}
