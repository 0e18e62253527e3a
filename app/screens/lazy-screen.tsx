import { type ComponentType, useEffect, useState } from 'react';

/**
 * A page whose code is fetched when it is first opened. When that fails, so does the drawing of the page, and
 * drawing it anew asks again. (React's own `lazy` holds the page back for a third of a second.)
 */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  let Screen: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, as its module loads
  return function LazyScreen(props: Props) {
    const [failure, setFailure] = useState<{ readonly error: unknown }>();
    const [, setLoaded] = useState(false);
    useEffect(() => {
      if (Screen) return;
      load().then(
        (loaded) => {
          Screen = loaded;
          setLoaded(true);
        },
        (error: unknown) => setFailure({ error }),
      );
    }, []);
    if (failure) throw failure.error;
    return Screen ? <Screen {...props} /> : null;
  };
}
