import { type CSSProperties, useEffect, useState } from 'react';
import markUrl from '../../branding/zelvora-watermark.png';
import { useAppearance } from '../../theme/appearance-scope.tsx';
import { diagonalMarkTile } from './diagonal-mark.ts';
import styles from './diagonal-photo-mark.module.css';

let loading: Promise<void> | undefined;
/** Made once for all photos. */
let tileUrl: string | undefined;

async function load(): Promise<void> {
  const tile = await diagonalMarkTile(markUrl).catch(() => undefined);
  if (tile) tileUrl = URL.createObjectURL(tile);
}

/** Whether photos carry the shop's mark: the shopper wants it, and it can be drawn. */
export function useDiagonalMark(): boolean {
  const isWanted = useAppearance()?.showDiagonalMark ?? false;
  const [, redraw] = useState(false);
  useEffect(() => {
    if (!isWanted || tileUrl) return;
    let isGone = false;
    loading ??= load();
    void loading.then(() => isGone || redraw(true));
    return () => {
      isGone = true;
    };
  }, [isWanted]);
  return isWanted && tileUrl !== undefined;
}

/** The shop's mark, faint and slanting, over the whole of what it stands in. */
export function DiagonalPhotoMark() {
  return <div className={styles.mark} style={{ '--tile': `url(${tileUrl})` } as CSSProperties} />;
}
