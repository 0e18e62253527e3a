import { useEffect, useState } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import type { AddressLocation } from '../address-location.ts';
import { NativeAddressLocator } from '../address-locator.ts';
import type { AddressMapConfig } from '../address-map-config.ts';
import styles from './address-location-picker.module.css';
import { AddressPickerState } from './address-picker-state.ts';
import { CoordinatesDialog } from './coordinates-dialog.tsx';

const AddressMap = lazyScreen(async () => (await import('./address-map.tsx')).AddressMap);

interface AddressLocationPickerProps {
  readonly addressMap: AddressMapConfig | undefined;
  /** The point that the address has. */
  readonly initial: AddressLocation | undefined;
}

/** Location picker: by map, by the phone's position, or by typed coordinates. The page closes with the point. */
export function AddressLocationPicker(props: AddressLocationPickerProps) {
  return (
    <SessionGuard>
      <LocationPicker {...props} />
    </SessionGuard>
  );
}

function LocationPicker({ addressMap, initial }: AddressLocationPickerProps) {
  const { platform } = useAppState();
  const [state] = useState(
    () => new AddressPickerState(new NativeAddressLocator(platform.channels), addressMap, initial),
  );
  useEffect(() => () => state.dispose(), [state]);
  return (
    <div className={styles.page}>
      <AppBar title="موقعیت نشانی" />
      <div className={styles.body}>
        <div className={styles.area}>
          {addressMap ? (
            <MapArea state={state} addressMap={addressMap} initial={initial} />
          ) : (
            <p className={styles.nothing}>
              نقشه در دسترس نیست. می‌توانید از موقعیت دستگاه یا مختصات استفاده کنید؛ ورود نشانی هم همیشه ممکن
              است.
            </p>
          )}
        </div>
        <Panel state={state} />
      </div>
    </div>
  );
}

function MapArea({
  state,
  addressMap,
  initial,
}: {
  state: AddressPickerState;
  addressMap: AddressMapConfig;
  initial: AddressLocation | undefined;
}) {
  const pages = usePages();
  return (
    <>
      <AddressMap
        config={addressMap}
        initial={initial ?? addressMap.initial}
        onReady={(camera) => state.mapReady(camera)}
        onTap={(point) => state.select(point)}
        onGesture={(center) => state.select(center, { move: false })}
        onHoles={(hasHoles) => {
          state.lacksTiles = hasHoles;
        }}
      />
      <Pin state={state} />
      <button
        type="button"
        className={styles.credit}
        onClick={() =>
          void pages.open({ kind: 'reference', uri: addressMap.attributionUrl, title: 'منبع نقشه' })
        }
      >
        <bdi dir="ltr">{addressMap.attributionText}</bdi>
      </button>
      <div className={styles.zoom}>
        <IconButton icon="add" label="بزرگ‌نمایی" data-repeats onClick={() => state.zoom(1)} />
        <IconButton icon="remove" label="کوچک‌نمایی" data-repeats onClick={() => state.zoom(-1)} />
      </div>
    </>
  );
}

function Pin({ state }: { state: AddressPickerState }) {
  const isChosen = useListenable(state, ({ selected }) => selected !== undefined);
  return (
    <svg
      className={styles.pin}
      viewBox="160 -880 640 797"
      fill="currentColor"
      aria-hidden="true"
      data-chosen={isChosen || undefined}
    >
      <path d="M458.5-103.5Q448-107 440-115q-42-38-91-87.5T258-309q-42-57-70-119t-28-124q0-150 96.5-239T480-880q127 0 223.5 89T800-552q0 62-28 124t-70 119q-42 57-91 106.5T520-115q-8 8-18.5 11.5T480-100q-11 0-21.5-3.5Zm71-407Q550-531 550-560t-20.5-49.5Q509-630 480-630t-49.5 20.5Q410-589 410-560t20.5 49.5Q451-490 480-490t49.5-20.5Z" />
    </svg>
  );
}

function Panel({ state }: { state: AddressPickerState }) {
  const stack = usePageStack();
  const { route } = useRoute();
  const { selected, locating, message } = useListenable(state, ({ selected, locating, message }) => ({
    selected,
    locating,
    message,
  }));
  const enterCoordinates = async () => {
    state.stopLocating();
    const point = await showDialog<AddressLocation>(stack, {
      view: (dialog) => (
        <CoordinatesDialog initial={state.selected} onClose={(point) => dialog.close(point)} />
      ),
    });
    if (point && !state.disposed) state.select(point);
  };
  return (
    <div className={styles.panel}>
      <div className={styles.words}>
        <p>
          {selected
            ? 'نقطه انتخاب‌شده را با محل نشانی تطبیق دهید.'
            : 'نقشه را جابه‌جا کنید و نقطه نشانی را انتخاب کنید.'}
        </p>
        {/* Its line is there from the beginning, so that the map does not jump under the finger. */}
        <p className={styles.coordinates} dir="ltr">
          {selected?.coordinates}
        </p>
        {selected?.accuracy !== undefined && <p>دقت تقریبی: {Math.round(selected.accuracy)} متر</p>}
        <p className={styles.message} role="status">
          {message}
        </p>
        <div className={styles.ways}>
          <Button
            variant="outlined"
            icon={locating ? <ZvSpinner size={18} /> : 'my_location'}
            busy={locating}
            onClick={() => void state.locate()}
          >
            {locating ? 'در حال دریافت موقعیت…' : 'موقعیت فعلی من'}
          </Button>
          <Button variant="text" icon="edit_location_alt" onClick={() => void enterCoordinates()}>
            ورود مختصات
          </Button>
        </div>
      </div>
      <Button wide disabled={!selected} onClick={() => route?.close(selected)}>
        تأیید موقعیت نشانی
      </Button>
    </div>
  );
}
