import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import type { AddressLocation } from '../address-location.ts';
import styles from './address-location-card.module.css';

/** Card with the coordinates of an address, to set and to remove. Without its action a button is disabled. */
export function AddressLocationCard({
  location,
  onPick,
  onClear,
}: {
  location: AddressLocation | undefined;
  onPick: (() => void) | undefined;
  onClear: (() => void) | undefined;
}) {
  return (
    <Card className={styles.card}>
      <h3 className={styles.title}>نقطه روی نقشه</h3>
      {location ? (
        <>
          <p className={styles.text}>نقطه نشانی انتخاب شده است.</p>
          <p className={styles.coordinates}>
            <bdi dir="ltr">{location.coordinates}</bdi>
          </p>
        </>
      ) : (
        <p className={styles.text}>
          برای یافتن راحت‌تر نشانی، محل را روی نقشه مشخص کنید. نوشتن نشانی همچنان لازم است.
        </p>
      )}
      <div className={styles.actions}>
        <Button variant="outlined" icon="map" disabled={!onPick} onClick={onPick}>
          {location ? 'تغییر نقطه' : 'انتخاب روی نقشه'}
        </Button>
        {location && (
          <Button variant="text" disabled={!onClear} onClick={onClear}>
            حذف نقطه
          </Button>
        )}
      </div>
    </Card>
  );
}
