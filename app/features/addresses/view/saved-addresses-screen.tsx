import { useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvListPage } from '../../../design/list-page.tsx';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectMenuButton } from '../../../design/objects/object-menu-button.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { LazyList } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import type { AddressMapConfig } from '../address-map-config.ts';
import type { SavedAddress } from '../saved-address.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import { SavedAddressRepository } from '../saved-address-repository.ts';
import { SavedAddressEditor } from './saved-address-editor.tsx';
import styles from './saved-addresses-screen.module.css';
import { SavedAddressesState } from './saved-addresses-state.ts';

interface SavedAddressesScreenProps {
  readonly addressMap: AddressMapConfig | undefined;
  /** A touch chooses an address, and the page closes with it. */
  readonly selecting: boolean;
}

/** The account's address book, also for choosing an address in the checkout. */
export function SavedAddressesScreen(props: SavedAddressesScreenProps) {
  return (
    <SessionGuard>
      <AddressBook {...props} />
    </SessionGuard>
  );
}

function AddressBook(props: SavedAddressesScreenProps) {
  const { selecting } = props;
  const { auth, platform } = useAppState();
  const [position] = useState(() => new ListPosition());
  const state = usePageData(
    () => new SavedAddressesState(new SavedAddressRepository(auth, platform.secureStore)),
    (state) => void state.run(),
    [],
  );
  const { list, busy, pending, error } = useListenable(state, ({ list, busy, pending, error }) => ({
    list,
    busy,
    pending,
    error,
  }));
  // What the shopper has to see to stands above the addresses, however many there are.
  useEffect(() => {
    if (pending || error !== undefined) position.jumpTo(0);
  }, [position, pending, error]);
  const ways = useAddressWays(state, props);
  return (
    <ZvListPage
      title={selecting ? 'انتخاب نشانی' : 'نشانی‌های من'}
      loading={busy && 'در حال دریافت نشانی‌ها'}
      onRefresh={() => state.run()}
      position={position}
    >
      <div className={styles.content}>
        {error !== undefined && (
          <div className={styles.error}>
            <p role="alert">{error}</p>
            <Button variant="text" icon="refresh" busy={busy} onClick={() => void state.run()}>
              تلاش دوباره
            </Button>
          </div>
        )}
        {pending && (
          <Button variant="outlined" icon="sync" busy={busy} onClick={() => void ways.settle()}>
            بررسی نتیجه ذخیره قبلی
          </Button>
        )}
        {list?.items.length === 0 && <p className={styles.nothing}>هنوز نشانی ذخیره‌شده‌ای ندارید.</p>}
        {list && (
          <LazyList
            items={list.items}
            keyOf={({ id }) => id}
            tile={(address) => (
              <Card className={styles.address}>
                <ListTile
                  leading={address.location ? 'pin_drop' : 'location_on'}
                  title={address.label}
                  subtitle={address.summary}
                  disabled={busy || pending}
                  onPress={() => ways.choose(address)}
                />
                <ZvObjectMenuButton
                  tooltip={`کارهای نشانی ${address.label}`}
                  disabled={pending}
                  busy={busy}
                  actions={() => ways.actionsFor(list, address)}
                />
              </Card>
            )}
            gap={12}
            estimate={94}
            label="نشانی‌ها"
          />
        )}
        {list && !pending && (
          <Button icon="add_location" busy={busy} onClick={() => void ways.edit()}>
            افزودن نشانی
          </Button>
        )}
      </div>
    </ZvListPage>
  );
}

/** Actions of the address book. A page that selects closes with the first address that is chosen or saved. */
function useAddressWays(state: SavedAddressesState, { addressMap, selecting }: SavedAddressesScreenProps) {
  const context = useViewContext();
  const stack = usePageStack();
  const { route } = useRoute();
  const { repository } = state;
  const edit = async (address?: SavedAddress) => {
    const { list } = state;
    if (!list) return;
    const saved = await stack.push<SavedAddress>({
      view: (editor) => (
        <SavedAddressEditor
          repository={repository}
          list={list}
          address={address}
          addressMap={addressMap}
          onClose={(saved) => editor.close(saved)}
        />
      ),
    });
    if (!context.mounted) return;
    if (selecting && saved) route?.close(saved);
    else await state.run();
  };
  const remove = async (address: SavedAddress) => {
    const isSure = await showDialog<boolean>(stack, {
      view: (dialog) => <RemovalQuestion label={address.label} onAnswer={(yes) => dialog.close(yes)} />,
    });
    if (!isSure || !context.mounted) return;
    await state.run(async () => {
      await repository.remove(address);
      ZvToast.show(context, 'نشانی حذف شد.', { kind: 'success' });
    });
  };
  /** Finds out what has become of an earlier write. */
  const settle = () =>
    state.run(async () => {
      const saved = await repository.recover();
      if (saved && selecting && context.mounted) route?.close(saved);
    });
  return {
    edit,
    settle,
    choose: (address: SavedAddress) => (selecting ? route?.close(address) : void edit(address)),
    actionsFor: (book: SavedAddressList, address: SavedAddress): ZvObjectAction[] => {
      const { billing_id: billing, shipping_id: shipping } = book.defaults;
      const makeDefault = (kind: 'billing' | 'shipping') => () =>
        void state.run(() => repository.setDefault(book, address, kind));
      const actions: (ZvObjectAction | false)[] = [
        { label: 'ویرایش نشانی', icon: 'edit', onSelected: () => void edit(address) },
        billing !== address.id && {
          label: 'پیش‌فرض صورت‌حساب',
          icon: 'receipt_long',
          onSelected: makeDefault('billing'),
        },
        shipping !== address.id && {
          label: 'پیش‌فرض تحویل',
          icon: 'local_shipping',
          onSelected: makeDefault('shipping'),
        },
        !Object.values(book.defaults).includes(address.id) && {
          label: 'حذف نشانی',
          icon: 'delete',
          onSelected: () => void remove(address),
        },
      ];
      return actions.filter((action) => action !== false);
    },
  };
}

function RemovalQuestion({ label, onAnswer }: { label: string; onAnswer: (yes?: boolean) => void }) {
  return (
    <AlertDialog
      title="حذف نشانی"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer()}>
            انصراف
          </Button>
          <Button danger onClick={() => onAnswer(true)}>
            حذف
          </Button>
        </>
      }
    >
      «{label}» از نشانی‌های ذخیره‌شده حذف شود؟
    </AlertDialog>
  );
}
