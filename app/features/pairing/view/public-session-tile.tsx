/*
 * Offers a list tile that opens the pairing page, unless the store is blocked.
 */
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';

/** Leads to the pairing with another application on this phone. */
export function PublicSessionTile() {
  const { clientSupport } = useAppState();
  const pages = usePages();
  return (
    <ListTile
      leading="hub"
      title="اتصال به برنامه‌های دیگر"
      subtitle="تبادل پیوند کالا و پیشنهاد تنظیمات با WebSocket روی همین دستگاه"
      onPress={() => {
        // Read at the press, as the block may have come after the tile was drawn.
        if (!clientSupport.blocksStore) pages.open({ kind: 'pairing' });
      }}
    />
  );
}
