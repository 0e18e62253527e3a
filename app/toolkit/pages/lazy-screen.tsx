import { type ComponentType, useLayoutEffect, useState } from 'react';
import { useHeldEntrance } from './use-held-entrance.tsx';

type LazyScreen<Props> = ComponentType<Props> & {
  /** Fetches the code before the view is drawn, which then comes at once. Fails when that does. */
  readonly fetch: () => Promise<void>;
};

/**
 * Lazy loading of a view: its code is fetched when it is first drawn. A page, dialog or sheet that opens with it comes
 * in once the code is there. When that fails, so does the drawing of the view, and drawing it anew asks again. (React's
 * own `lazy` holds the page back for a third of a second.)
 */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): LazyScreen<Props> {
  let Screen: ComponentType<Props> | undefined;
  const fetch = async () => {
    Screen ??= await load();
  };
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, as its module loads
  function LazyScreen(props: Props) {
    const [failure, setFailure] = useState<{ readonly error: unknown }>();
    const [, setLoaded] = useState(false);
    useHeldEntrance(Screen === undefined);
    // At once: with its code there already, the view is drawn before the next frame.
    useLayoutEffect(() => {
      if (Screen) return;
      fetch().then(
        () => setLoaded(true),
        (error: unknown) => setFailure({ error }),
      );
    }, []);
    if (failure) throw failure.error;
    return Screen ? <Screen {...props} /> : null;
  }
  return Object.assign(LazyScreen, { fetch });
}
