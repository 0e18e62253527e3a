import { type ReactNode, useEffect, useState } from 'react';
import { delay, systemClock } from '../../base/clock.ts';
import { useDevice } from '../../toolkit/device.tsx';
import { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { PageStack } from '../../toolkit/pages/page-stack-view.tsx';
import { PlaceScope } from '../../toolkit/pages/place.tsx';
import styles from './covered-layer.module.css';

/** A check that ends sooner is not worth a page that flashes up. */
const patienceMs = 1000;

export interface Cover {
  /** Drawn as the first page of a stack of its own, once for each `key`. */
  readonly key: string;
  readonly view: () => ReactNode;
  /** Fetches its code. Until then the application stays in sight: nobody looks at an empty screen. */
  readonly fetch: () => Promise<void>;
}

/**
 * Blocks the application with a page over it, and keeps it alive below. With `isBrief` the page waits a moment: until
 * then the application stays in sight, but can't be used.
 */
export function CoveredLayer({
  cover,
  isBrief = false,
  children,
}: {
  cover: Cover | undefined;
  isBrief?: boolean;
  children: ReactNode;
}) {
  const [ready, setReady] = useState<Cover>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a cover is drawn once for each key
  useEffect(() => {
    let isWanted = true;
    const show = () => isWanted && setReady(cover);
    // One that can't be fetched says so itself.
    if (cover) void Promise.allSettled([cover.fetch(), isBrief && delay(systemClock, patienceMs)]).then(show);
    else show();
    return () => {
      isWanted = false;
    };
  }, [cover?.key, isBrief]);
  const shown = cover && ready;
  return (
    <div className={styles.layer}>
      <div className={styles.whole} inert={cover !== undefined}>
        <PlaceScope offstage={shown !== undefined} className={styles.whole ?? ''}>
          {children}
        </PlaceScope>
      </div>
      {shown && (
        <div className={styles.cover}>
          <CoverPages key={shown.key} view={shown.view} />
        </div>
      )}
    </div>
  );
}

/** Back leaves the application when there is nothing left to close: it never leads below the cover. */
function CoverPages({ view }: { view: () => ReactNode }) {
  const device = useDevice();
  const [stack] = useState(() => new PageStackController({ view }));
  return <PageStack controller={stack} onLeave={() => void device.close()} />;
}
