/*
 * Shows the shop's leading banner from the `home_hero` part of the bootstrap data. The texts and
 * the button stand whenever that data can be read; the product picture is an extra that needs
 * room, stock and a photo. The hooks all run before the early return, since their order must not
 * change between renders.
 */
import { useMemo } from 'react';
import { useHub, usePhotoStage } from '../../../app-state/hub-scope.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { HomeHero } from '../../../domain/home-hero.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { useStore } from '../store-context.tsx';
import styles from './home-hero-banner.module.css';

/** The banner that the shop puts first; it leads to the products, its picture to the one that it shows. */
export function HomeHeroBanner() {
  const store = useStore();
  const json = useHub((hub) => hub.bootstrap.home_hero);
  const hero = useMemo(() => HomeHero.fromJson(json), [json]);
  // The list in which the hero's product is looked for, and which goes along when it is opened.
  // Featured products come first; the general list stands in when there are none.
  const products = useHub(({ featuredProducts, products }) =>
    featuredProducts.length > 0 ? featuredProducts : products,
  );
  // A hook can't be skipped when there is no hero, so 0 takes the place of the id.
  const photoStage = usePhotoStage(hero?.productId ?? 0);
  // Text of 14 may grow to 21, that is by half, before the picture gives way to the words.
  const hasRoom = useScaledText(14) <= 21;
  if (!hero) return null;
  // Undefined when the product is not in the list at hand. The banner then keeps its texts and
  // leaves out the picture.
  const product = products.find(({ id }) => id === hero.productId);
  return (
    <section className={styles.hero}>
      <div className={styles.texts}>
        <h2 className={styles.title}>{hero.title}</h2>
        <p className={styles.subtitle}>{hero.subtitle}</p>
        <Button variant="text" icon="arrow_forward" className={styles.action} onClick={() => store.browse()}>
          {hero.actionLabel}
        </Button>
      </div>
      {hasRoom && product?.inStock && product.images.length > 0 && (
        <div className={styles.product} {...objectArea(() => store.openProduct(product, products))}>
          <ZvProductCardImage
            product={product}
            photoStage={photoStage}
            maxWidth={76}
            maxHeight={76}
            radius={12}
          />
          <button {...objectButton} type="button" className={styles.open} aria-label={product.name} />
        </div>
      )}
    </section>
  );
}
