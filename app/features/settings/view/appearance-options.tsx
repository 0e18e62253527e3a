/*
 * Offers the mark over product photos, the display mode and the palette, and hands each choice to
 * the appearance found in the surrounding scope. The palette samples are worked out anew at each
 * render, since their colour depends on whether the theme is dark at that moment.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { type ThemeMode, themeModes } from '../../../design/theme/appearance.ts';
import { useAppearance } from '../../../design/theme/appearance-scope.tsx';
import { paletteColors, zvPalettes } from '../../../design/theme/theme.ts';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { Select } from '../../../toolkit/controls/select.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import styles from './appearance-options.module.css';

const modeLabels: Readonly<Record<ThemeMode, string>> = { system: 'خودکار', light: 'روشن', dark: 'تیره' };
/**
 * Follows the order of themeModes. The record type demands a label for every mode, so a new one
 * can't be forgotten.
 */
const modes = themeModes.map((mode) => ({ value: mode, label: modeLabels[mode] }));

/** Light or dark, in which colours, and how photos are protected. */
export function AppearanceOptions() {
  const hub = useAppState();
  const appearance = useAppearance();
  const settings = useDeviceSettings();
  // Without a scope there is nothing to set. The hooks stand above this line, so their order stays
  // the same either way.
  if (!appearance) return null;
  const isDark = appearance.themeOn(settings).brightness === 'dark';
  const palettes = zvPalettes.map((palette) => {
    const { label, primary, primaryOnDark } = paletteColors[palette];
    const color = (isDark ? primaryOnDark : primary) & 0xffffff;
    // Masking leaves 24 bits, and padding restores lost zeros: 0xff00a0b0 becomes 0x00a0b0, prints
    // as "a0b0" and ends as "#00a0b0". Unpadded, CSS would read four digits as a colour with
    // alpha.
    const background = `#${color.toString(16).padStart(6, '0')}`;
    return { value: palette, label, icon: <span className={styles.sample} style={{ background }} /> };
  });
  return (
    <>
      <SwitchTile
        title="نمایش نشان مورب روی عکس کالا"
        subtitle="تا وقتی عکس بدون نشان است، ثبت تصویر صفحه مسدود می‌شود."
        data-key="show-diagonal-photo-mark"
        checked={appearance.showDiagonalMark}
        onChange={(value) => void appearance.setDiagonalMark(value)}
      />
      <div className={styles.fields}>
        <Select
          label="حالت نمایش"
          items={modes}
          value={appearance.effectiveMode}
          onChange={(mode) => {
            hub.feedback();
            void appearance.setMode(mode);
          }}
        />
        <Select
          label="رنگ‌بندی"
          items={palettes}
          value={appearance.palette}
          onChange={(palette) => {
            hub.feedback();
            void appearance.setPalette(palette);
          }}
        />
      </div>
    </>
  );
}
