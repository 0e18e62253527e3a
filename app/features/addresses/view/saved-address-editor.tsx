import { useEffect, useRef, useState } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { textForm } from '../../../base/json.ts';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { useBackGuard, usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import type { AddressMapConfig } from '../address-map-config.ts';
import type { SavedAddress } from '../saved-address.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import type { SavedAddressRepository } from '../saved-address-repository.ts';
import { LossQuestion } from './address-dialogs.tsx';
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

/** The page on which one address of the book is written. */
export function SavedAddressEditor(props: SavedAddressEditorProps) {
  const { auth } = useAppState();
  return (
    <SessionGuard auth={auth}>
      <Editor {...props} />
    </SessionGuard>
  );
}

function Editor({ repository, list, address, addressMap, onClose }: SavedAddressEditorProps) {
  const context = useViewContext();
  const settled = (saved: SavedAddress | undefined) => {
    if (!context.mounted) return;
    if (saved) ZvToast.show(context, 'نشانی ذخیره شد.', { kind: 'success' });
    onClose(saved);
  };
  const state = usePageData(
    () => new SavedAddressEditorState(repository, list, address, settled),
    (state) => void state.open(),
    [],
  );
  const { busy, error, ready, notice } = useListenable(state, ({ busy, error, ready, notice }) => ({
    busy,
    error,
    ready,
    notice,
  }));
  // The button that leads here stands at the other end of the form.
  const fault = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    if (error !== undefined) fault.current?.scrollIntoView({ block: 'center' });
  }, [error]);

  useExit(state);

  const save = async () => {
    const saved = await state.save();
    if (saved) settled(saved.address);
  };
  return (
    <div className={styles.page}>
      <AppBar title={address ? 'ویرایش نشانی' : 'نشانی جدید'} />
      <PageProgress busy={busy} label="لطفاً صبر کنید" />
      <ZvReadableColumn>
        <div className={styles.content}>
          {error !== undefined && (
            <p ref={fault} className={styles.error} role="alert">
              {error}
            </p>
          )}
          <div role="status" className={styles.news}>
            {notice !== undefined && <Notice state={state} notice={notice} />}
          </div>
          {ready ? (
            <Fields state={state} addressMap={addressMap} onSave={save} onLeave={() => onClose()} />
          ) : (
            error !== undefined && (
              <Button variant="text" busy={busy} onClick={() => void state.retry()}>
                تلاش دوباره
              </Button>
            )
          )}
        </div>
      </ZvReadableColumn>
    </div>
  );
}

/** One step back too many does not cost a written address. */
function useExit(state: SavedAddressEditorState): void {
  const stack = usePageStack();
  const { route } = useRoute();
  const ask = async () => {
    const isSure = await showDialog<boolean>(stack, {
      view: (dialog) => <LossQuestion onAnswer={(isSure) => dialog.close(isSure)} />,
    });
    if (isSure) route?.close();
  };
  useBackGuard(() => {
    if (!state.isUnsaved) return false;
    void ask();
    return true;
  });
}

function Notice({ state, notice }: { state: SavedAddressEditorState; notice: string }) {
  const clashes = useListenable(state, (state) => state.clashes);
  return (
    <Card className={styles.notice}>
      <p>{notice}</p>
      {clashes.length > 0 && (
        <dl>
          {clashes.map(({ label, value }) => (
            <div key={label}>
              <dt>{label}:</dt>
              <dd>
                <bdi>{value || 'خالی'}</bdi>
              </dd>
            </div>
          ))}
        </dl>
      )}
    </Card>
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
  const { busy, unsettled, location, edition } = useListenable(state);
  const isOpen = !busy && !unsettled;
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
        {state.fields.map((field) => {
          const name = textForm(field.key);
          const identity = name === 'state' ? `state.${state.values.country}` : name;
          return (
            <AddressFormField
              key={`${edition}.${identity}`}
              field={field}
              values={state.values}
              enabled={isOpen}
              markRequired
              onChanged={(text) => state.change(name, text)}
            />
          );
        })}
      </Form>
      {unsettled ? (
        <Button variant="outlined" onClick={onLeave}>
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
