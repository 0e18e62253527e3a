/*
 * Turns a link into a code on a canvas with the mark laid over it as SVG, or into a "link_off"
 * icon when the link is too long or is no product link. The artwork is made once for a text, and
 * Code asks it twice with the same square and density: for the place of the mark and for the
 * drawing. Both must agree, or the mark would miss the modules left clear for it.
 */
import { useLayoutEffect, useMemo, useRef } from 'react';
import type { Uri } from '../../../base/uri.ts';
import { useAppearance } from '../../../design/theme/appearance-scope.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { parseProductQr } from '../parse-product-qr.ts';
import { ProductQrArtwork } from '../product-qr-artwork.ts';
import { qrIcon } from '../vector-picture.ts';
import styles from './gallery-product-qr.module.css';

/** What is longer would need a finer code than a camera reads from a screen. */
const longestLink = 180;

/** The code of a product's link, with the shop's mark in its middle. */
export function GalleryProductQr({
  link,
  side,
  'data-key': dataKey,
}: {
  link: Uri;
  /** In points. */
  side: number;
  'data-key'?: string;
}) {
  const text = link.toString();
  // Keyed by the text, since callers may build a new Uri for each render.
  const code = useMemo(() => artworkOf(text), [text]);
  return (
    <span className={styles.code} style={{ inlineSize: side }} data-key={dataKey}>
      {code ? <Code code={code} side={side} /> : <Icon name="link_off" />}
    </span>
  );
}

function artworkOf(link: string): ProductQrArtwork | undefined {
  return link.length <= longestLink && parseProductQr(link) ? new ProductQrArtwork(link) : undefined;
}

function Code({ code, side }: { code: ProductQrArtwork; side: number }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const settings = useDeviceSettings();
  const isDark = useAppearance()?.themeOn(settings).brightness === 'dark';
  const density = devicePixelRatio;
  const rect = { x: 0, y: 0, width: side, height: side };
  // At side 44 and density 2, a code of 33 modules gets 2 pixels for each, so the mark of 5
  // modules starts at 19.5 units and is 5 wide.
  const mark = code.logoRect(rect, density);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the square is the side
  useLayoutEffect(() => {
    const element = canvas.current;
    const brush = element?.getContext('2d');
    if (!element || !brush) return;
    // Setting the size clears the canvas and resets its transform, so the scale below does not add
    // up over repeated runs.
    element.width = Math.round(side * density);
    element.height = element.width;
    brush.scale(density, density);
    code.paint(brush, rect, isDark, { density });
  }, [code, side, density, isDark]);
  return (
    <>
      <canvas ref={canvas} />
      {mark && (
        <svg
          aria-hidden
          className={styles.mark}
          viewBox={`0 0 ${qrIcon.width} ${qrIcon.height}`}
          style={{ left: mark.x, top: mark.y, width: mark.width, height: mark.height }}
        >
          <path d={qrIcon.path} fillRule="evenodd" />
        </svg>
      )}
    </>
  );
}
