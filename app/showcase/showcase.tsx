/*
 * Runs the showcase page: tabs choose a section, and a sheet changes mode, palette, text size and
 * motion. The starting values come from the address once, at load, and set up the appearance and
 * the test device before anything renders. Later changes go two ways, into the address through
 * `remember` and into the appearance or device that the providers hand to the pieces. That shared
 * state lives in this module, outside React.
 */
import { useState } from 'react';
import { ZvAppearance } from '../design/theme/appearance.ts';
import { ZvAppearanceScope } from '../design/theme/appearance-scope.tsx';
import { paletteColors, zvPalettes } from '../design/theme/theme.ts';
import { ZvToastHost } from '../design/toasts/toast-host.tsx';
import { PortPreferences } from '../platform/port-stores.ts';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import { IconButton } from '../toolkit/controls/icon-button.tsx';
import { SwitchTile } from '../toolkit/controls/list-tile.tsx';
import { SegmentedButton } from '../toolkit/controls/segmented-button.tsx';
import { Tabs } from '../toolkit/controls/tabs.tsx';
import { DeviceProvider, useDeviceSettings } from '../toolkit/device.tsx';
import { showSheet } from '../toolkit/overlays/sheet.tsx';
import { PageAids } from '../toolkit/pages/page-aids.tsx';
import { PageStackController } from '../toolkit/pages/page-stack.ts';
import { PageStack, usePageStack } from '../toolkit/pages/page-stack-view.tsx';
import { TestDevice } from '../toolkit/test-device.testing.ts';
import { useListenable } from '../toolkit/use-listenable.tsx';
import { sections } from './sections.tsx';
import styles from './showcase.module.css';

/*
 * Every piece of the design in its states. The address remembers what is shown, also for scripts:
 * showcase.html#section=buttons&mode=dark&palette=copper&text=1.6&still=1
 */
const address = new URLSearchParams(location.hash.slice(1));

/**
 * Writes to the preferences are accepted and dropped, so nothing outlives the page except what
 * `remember` puts in the address.
 */
const nowhere = { set: async () => undefined, remove: async () => undefined };
const appearance = new ZvAppearance(
  new PortPreferences(nowhere, [
    ['appearance.theme', address.get('mode') ?? 'light'],
    ['appearance.palette', address.get('palette') ?? 'zelvora'],
  ]),
);

/**
 * The mere presence of `still` counts, so `still=0` also reduces motion.
 */
const device = new TestDevice({ reducedMotion: address.has('still') });
let textFactor = 1;
// Must come after `device` and `textFactor` are set up, since the function uses both. The function
// itself is hoisted and may stand below.
scaleText(Number(address.get('text') ?? 1));

function scaleText(factor: number) {
  // Set before the device changes, so a render caused by that change already finds the new factor.
  textFactor = factor;
  device.change({ scaleText: (points) => points * factor });
}

/**
 * `undefined` removes the entry, which `still` needs because it is read by presence. The other
 * entries stay as they are.
 */
function remember(name: string, value: string | undefined) {
  if (value === undefined) address.delete(name);
  else address.set(name, value);
  // Replaces the current history entry, so trying options does not fill the back button, and no
  // `hashchange` event is fired.
  history.replaceState(null, '', `#${address}`);
}

const pages = new PageStackController({ view: () => <Page /> });

export function Showcase() {
  return (
    <DeviceProvider device={device}>
      <ZvAppearanceScope notifier={appearance}>
        <ZvToastHost>
          <PageStack controller={pages} />
          <PageAids />
        </ZvToastHost>
      </ZvAppearanceScope>
    </DeviceProvider>
  );
}

function Page() {
  const stack = usePageStack();
  // Falls back to the first section only when the address has no `section`. An unknown id is kept,
  // finds no view and leaves the content empty.
  const [id, setId] = useState(address.get('section') ?? sections[0]?.id);
  const View = sections.find((section) => section.id === id)?.view;
  const choose = (next: string | undefined) => {
    setId(next);
    remember('section', next);
  };
  // The content is keyed by the section's id, so a change of tab throws away the old elements with
  // their state. The sheet opens on the same page stack that holds this page.
  return (
    <div className={styles.page}>
      <AppBar
        title="نمایشگاه طراحی"
        actions={
          <IconButton
            icon="tune"
            label="ظاهر"
            onClick={() => void showSheet(stack, { label: 'ظاهر', view: () => <Settings /> })}
          />
        }
        bottom={
          <Tabs
            label="بخش‌ها"
            tabs={sections.map((section) => ({ value: section.id, label: section.title }))}
            value={id}
            onChange={choose}
          />
        }
      />
      <div key={id} className={styles.content}>
        {View && <View />}
      </div>
    </div>
  );
}

function Settings() {
  // The appearance is no React state, so the sheet must listen to it for the segments to follow a
  // choice.
  useListenable(appearance);
  const { reducedMotion } = useDeviceSettings();
  return (
    <div className={styles.settings}>
      <SegmentedButton
        label="حالت نمایش"
        segments={[
          { value: 'light', label: 'روشن' },
          { value: 'dark', label: 'تیره' },
        ]}
        value={appearance.effectiveMode}
        onChange={(mode) => {
          // Mode, palette, text and motion follow one pattern: the address is written first, then
          // the live object is changed.
          remember('mode', mode);
          void appearance.setMode(mode);
        }}
      />
      <SegmentedButton
        label="رنگ‌بندی"
        segments={zvPalettes.map((palette) => ({ value: palette, label: paletteColors[palette].label }))}
        value={appearance.palette}
        onChange={(palette) => {
          remember('palette', palette);
          void appearance.setPalette(palette);
        }}
      />
      <SegmentedButton
        label="اندازهٔ متن"
        segments={[
          { value: 1, label: '۱۰۰٪' },
          { value: 1.3, label: '۱۳۰٪' },
          { value: 1.6, label: '۱۶۰٪' },
          { value: 2, label: '۲۰۰٪' },
        ]}
        value={textFactor}
        onChange={(factor) => {
          // Stored as text, such as '1.6', and turned back into a number at the next load.
          remember('text', String(factor));
          scaleText(factor);
        }}
      />
      <SwitchTile
        title="حرکت کمتر"
        checked={reducedMotion}
        onChange={(still) => {
          remember('still', still ? '1' : undefined);
          device.change({ reducedMotion: still });
        }}
      />
    </div>
  );
}
