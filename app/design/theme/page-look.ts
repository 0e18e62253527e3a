import type { Brightness } from './theme.ts';

/** How the page looks at present, for whoever draws beside it. Colours are 0xAARRGGBB. */
export interface PageLook {
  readonly brightness: Brightness;
  readonly surface: number;
  readonly onSurface: number;
  readonly primary: number;
  readonly onPrimary: number;
  readonly reducedMotion: boolean;
}

export function pageLook(): PageLook {
  const root = document.documentElement;
  const style = getComputedStyle(root);
  const paint = new OffscreenCanvas(1, 1).getContext('2d');
  const color = (name: string) => {
    if (!paint) return 0;
    // A canvas writes every opaque colour as "#rrggbb", however the style sheet does.
    paint.fillStyle = style.getPropertyValue(name).trim();
    return 0xff000000 + Number.parseInt(paint.fillStyle.slice(1), 16);
  };
  return {
    brightness: root.dataset.brightness === 'dark' ? 'dark' : 'light',
    surface: color('--surface'),
    onSurface: color('--on-surface'),
    primary: color('--primary'),
    onPrimary: color('--on-primary'),
    reducedMotion: root.hasAttribute('data-reduced-motion'),
  };
}
