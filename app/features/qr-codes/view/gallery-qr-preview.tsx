/*
 * Puts a small code on a button and opens the large one when it is touched. The link is derived
 * from the product here and handed on with it, and showGalleryProductQr() compares the two again
 * before it opens anything.
 */
import type { ReactElement } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { Product } from '../../../domain/product.ts';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { onTouchDown } from '../../../toolkit/gestures/touch-down.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { productQrLink } from '../product-qr-link.ts';
import { GalleryProductQr } from './gallery-product-qr.tsx';
import styles from './gallery-qr-preview.module.css';
import { showGalleryProductQr } from './show-gallery-product-qr.tsx';

/** The code of a product as it stands among the buttons of its photo gallery, 48 points wide; a touch shows it large. */
export function galleryQrPreview(product: Product): ReactElement {
  return <GalleryQrPreview key="gallery-qr-preview" product={product} />;
}

function GalleryQrPreview({ product }: { product: Product }) {
  const { feedback } = useAppState();
  const stack = usePageStack();
  // Both the small picture and the dialog use this link; one from another product would be drawn
  // here but refused there.
  const link = productQrLink(product);
  return (
    <IconButton
      icon={<GalleryProductQr link={link} side={44} />}
      label="نمایش کد QR کالا"
      className={styles.preview}
      data-key="gallery-qr-preview"
      {...onTouchDown(() => void showGalleryProductQr({ stack }, product, link, feedback))}
    />
  );
}
