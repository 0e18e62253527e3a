import type { DeviceSettings } from '../../platform/platform.ts';
import type { ZelvoraTheme } from './theme.ts';

/** The sizes that `theme.css` knows by name: `--text-14` is how large a text of 14 points is shown. */
const textSizes = [
  9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 28, 30, 32, 36, 42,
] as const;

/** Applies a theme to the page or a part of it, with the text size and the motion that the phone's settings ask for. */
export function showTheme(
  root: HTMLElement,
  theme: ZelvoraTheme,
  { scaleText, reducedMotion, boldText }: Pick<DeviceSettings, 'scaleText' | 'reducedMotion' | 'boldText'>,
): void {
  for (const [name, value] of Object.entries(theme.attributes)) root.setAttribute(name, value);
  root.toggleAttribute('data-reduced-motion', reducedMotion);
  root.toggleAttribute('data-bold-text', boldText);
  for (const size of textSizes) root.style.setProperty(`--text-${size}`, `${scaleText(size)}px`);
  if (root === document.documentElement) tellSystem(theme);
}

/** The phone's own bars take the colour of the page, and letters that can be read on it. */
function tellSystem({ background }: ZelvoraTheme): void {
  const color = `#${background.toString(16).slice(2)}`;
  document.querySelector('meta[name=theme-color]')?.setAttribute('content', color);
}
