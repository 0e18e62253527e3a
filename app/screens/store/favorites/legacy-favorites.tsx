/*
 * Shows a notice in the store while the account can take in favourites and the hub still counts
 * some old ones. Its action hands `LegacyFavoritesImport` a function that opens the confirming
 * dialog, and the import calls it before it moves anything. The running state comes back through
 * `isRunning`, which takes the action off the notice for that time.
 */
import { useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useStore } from '../store-context.tsx';
import { StoreNotice } from '../store-notice.tsx';
import { LegacyFavoritesImport } from './legacy-favorites-import.ts';

/** Offers to take in the favourites that this phone kept before the account had any. */
export function LegacyFavorites() {
  const hub = useAppState();
  const { context } = useStore();
  // Kept in state so that one instance lasts as long as the component. A new one on each render
  // would start with `isRunning` false and let a second import begin.
  const [legacy] = useState(() => new LegacyFavoritesImport(hub));
  const isRunning = useListenable(legacy.isRunning, ({ value }) => value);
  const isOffered = useHub(
    (hub) => hub.auth.hasAccount && hub.capability('cloud_favorites') && hub.legacyFavoriteCount > 0,
  );
  if (!isOffered) return null;
  // Both buttons close the route with a boolean. `run` goes on only with `true`, so any other
  // result counts as a refusal.
  const ask = () =>
    showDialog<boolean>(context.stack, {
      view: (route) => (
        <AlertDialog
          title="افزودن علاقه‌های قبلی؟"
          actions={
            <>
              <Button variant="text" onClick={() => route.close(false)}>
                فعلاً نه
              </Button>
              <Button onClick={() => route.close(true)}>افزودن به همین حساب</Button>
            </>
          }
        >
          علاقه‌های ذخیره‌شده قبلی این دستگاه به حساب فعلی اضافه می‌شوند. علاقه‌های فعلی حساب حفظ خواهند شد.
        </AlertDialog>
      ),
    });
  return (
    <StoreNotice
      icon="favorite"
      actionLabel="بررسی و افزودن"
      onAction={isRunning ? undefined : () => void legacy.run(context, ask)}
    >
      علاقه‌های قدیمی این دستگاه هنوز به حساب شما اضافه نشده‌اند.
    </StoreNotice>
  );
}
