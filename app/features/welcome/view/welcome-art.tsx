/*
 * Draws the picture of a welcome page: the shop's logo as a sign, a product photo as soon as the
 * shared state holds a product with images, and two icon badges. The page number picks both the
 * product and the badges, and the whole picture is hidden from screen readers and takes no input.
 */
import boltFill from '@material-symbols/svg-400/rounded/bolt-fill.svg?raw';
import cloudOff from '@material-symbols/svg-400/rounded/cloud_off.svg?raw';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { bringIcons } from '../../../toolkit/controls/icon-paths.ts';
import styles from './welcome-art.module.css';

// Done as the module loads, so before the component can ask `Icon` for either name.
bringIcons({ 'bolt-fill': boltFill, cloud_off: cloudOff });

const signs: readonly (readonly [top: IconName, bottom: IconName])[] = [
  ['star_shine', 'bolt-fill'],
  ['search', 'bolt-fill'],
  ['favorite-fill', 'cloud_off'],
];

/** A product of the shop, or its sign until a photo can be seen, on a card with two badges. */
export function WelcomeArt({ page }: { page: number }) {
  const hub = useAppState();
  const product = useHub(({ products }) => {
    const shown = products.filter(({ images }) => images.length > 0);
    // With two products page 2 shows the first again, as 2 % 2 is 0. With none the index is NaN,
    // which finds nothing and leaves the logo.
    return shown[page % shown.length];
  });
  // A page beyond the table falls back to the same two badges as page 0.
  const [top = 'star_shine', bottom = 'bolt-fill'] = signs[page] ?? [];
  return (
    <div className={styles.art} data-page={page} aria-hidden inert>
      <div className={styles.card}>
        <div className={styles.sign}>
          <ZvLogo mark width={96} />
        </div>
        {product && (
          <div className={styles.photo}>
            <ZvProductCardImage product={product} photoStage={hub.photoStage} maxHeight="fill" radius={18} />
          </div>
        )}
        <span className={styles.top}>
          <Icon name={top} />
        </span>
        <span className={styles.bottom}>
          <Icon name={bottom} />
        </span>
      </div>
    </div>
  );
}
