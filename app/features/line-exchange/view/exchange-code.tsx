/*
 * Turns the text of a code into a QR symbol and paints it on a canvas, sized by the shorter side
 * of the box around it. The symbol is made anew only when the text changes; a change of size just
 * paints it again. Without a code, an empty box of the same class is shown.
 */
import { correction, generate, mode } from 'lean-qr';
import { useEffect, useMemo, useRef } from 'react';
import { encodeUtf8 } from '../../../base/utf8.ts';
import { watchSize } from '../../../toolkit/watch-size.ts';
import styles from './exchange-code.module.css';
import { paintExchangeCode } from './paint-exchange-code.ts';

/** A code for the other phone's camera, as large as there is room. It has its room before it is made. */
export function ExchangeCode({ code, label }: { code: string | undefined; label: string }) {
  const place = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const symbol = useMemo(
    () =>
      code !== undefined &&
      generate(mode.bytes(encodeUtf8(code)), {
        minCorrectionLevel: correction.M,
        maxCorrectionLevel: correction.M,
      }),
    [code],
  );
  useEffect(() => {
    if (!place.current || !symbol) return;
    // What the watch returns is the effect's cleanup, so a new symbol ends the old watch.
    return watchSize(place.current, ({ width, height }) => {
      if (canvas.current)
        paintExchangeCode(canvas.current, symbol, Math.min(width, height), devicePixelRatio);
    });
  }, [symbol]);
  if (!symbol) return <div className={styles.code} />;
  return (
    <div ref={place} role="img" aria-label={label} className={styles.code}>
      <canvas ref={canvas} />
    </div>
  );
}
