import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import type { AddressMapConfig } from '../address-map-config.ts';
import type { SavedAddress } from '../saved-address.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import type { SavedAddressRepository } from '../saved-address-repository.ts';
import { AddressFormField } from './address-form-field.tsx';
import { AddressLocationCard } from './address-location-card.tsx';
import { pickAddressLocation } from './pick-address-location.ts';
import styles from './saved-address-editor.module.css';
import { SavedAddressEditorState } from './saved-address-editor-state.ts';

interface SavedAddressEditorProps {
  readonly repository: SavedAddressRepository;
  readonly list: SavedAddressList;
  /** The address to change; without one a new one is written. */
  readonly address: SavedAddress | undefined;
  readonly addressMap: AddressMapConfig | undefined;
  /** Leaves the page, with the address when it was saved. */
  readonly onClose: (saved?: SavedAddress) => void;
}

/** Form for one address of the book. */
export function SavedAddressEditor(props: SavedAddressEditorProps) {
  return (
    <SessionGuard>
      <Editor {...props} />
    </SessionGuard>
  );
}

function Editor({ repository, list, address, addressMap, onClose }: SavedAddressEditorProps) {
  const context = useViewContext();
  const state = usePageData(
    () => new SavedAddressEditorState(repository, list, address),
    (state) => void state.load(),
    [],
  );
  const { busy, error, ready, unsettled } = useListenable(state, ({ busy, error, ready, unsettled }) => ({
    busy,
    error,
    ready,
    unsettled,
  }));
  // The button that was pressed stands at the other end of the form.
  const fault = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    if (error !== undefined) fault.current?.scrollIntoView({ block: 'center' });
  }, [error]);
  const save = async () => {
    const saved = await state.save();
    if (!saved || !context.mounted) return;
    if (saved.address) ZvToast.show(context, 'نشانی ذخیره شد.', { kind: 'success' });
    onClose(saved.address);
  };
  return (
    <div className={styles.page}>
      <AppBar title={address ? 'ویرایش نشانی' : 'نشانی جدید'} />
      <PageProgress busy={busy} label="لطفاً صبر کنید" />
      <ZvReadableColumn>
        <div className={styles.content}>
          {error !== undefined && !unsettled && (
            <p ref={fault} className={styles.error} role="alert">
              {error}
            </p>
          )}
          {ready ? (
            <Fields state={state} addressMap={addressMap} onSave={save} onLeave={() => onClose()} />
          ) : (
            error !== undefined && (
              <Button variant="text" busy={busy} onClick={() => void state.load()}>
                تلاش دوباره
              </Button>
            )
          )}
        </div>
      </ZvReadableColumn>
    </div>
  );
}

function Fields({
  state,
  addressMap,
  onSave,
  onLeave,
}: {
  state: SavedAddressEditorState;
  addressMap: AddressMapConfig | undefined;
  onSave: () => Promise<void>;
  onLeave: () => void;
}) {
  const pages = usePages();
  const [checks] = useState(() => new FormChecks());
  const { busy, unsettled, error, location, edition } = useListenable(state);
  const isOpen = !busy && !unsettled;
  // The way on takes the place of the button that was pressed, and stays there when the reason comes in above it.
  const wayOn = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    if (unsettled) wayOn.current?.scrollIntoView({ block: 'nearest' });
  }, [unsettled]);
  const pick = async () => {
    const point = await pickAddressLocation(pages, addressMap, state.location);
    if (point) state.location = point;
  };
  const clear = () => {
    state.location = undefined;
  };
  const save = () => {
    if (!checks.validate()) return;
    dropFocus();
    void onSave();
  };
  return (
    <>
      <h2 className={styles.title}>موقعیت روی نقشه</h2>
      <AddressLocationCard
        location={location}
        onPick={isOpen ? () => void pick() : undefined}
        onClear={isOpen ? clear : undefined}
      />
      <h2 className={styles.title}>نشانی پستی</h2>
      <Form checks={checks} className={styles.fields}>
        {state.fields.map((field) => (
          <AddressFormField
            key={`${edition}.${field.identity}`}
            field={field}
            enabled={isOpen}
            markRequired
            onChanged={(text) => state.change(field.key, text)}
          />
        ))}
      </Form>
      {unsettled && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {unsettled ? (
        <Button ref={wayOn} variant="outlined" className={styles.wayOn} onClick={onLeave}>
          بازگشت برای بررسی ذخیره
        </Button>
      ) : (
        <Button icon="check" busy={busy} onClick={save}>
          ذخیره نشانی
        </Button>
      )}
    </>
  );
}
