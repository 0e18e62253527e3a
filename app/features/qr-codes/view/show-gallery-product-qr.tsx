/*
 * Opens a dialog with the large code of a product, its details and a button that copies the link.
 * The link is checked against the product first; then the dialog lives until its route closes,
 * which also ends the promise given to the caller. Inside, the measured width of the room and the
 * minimized state together decide how large the code is drawn, and touches on the code move it
 * from large to small to closed.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { Uri } from '../../../base/uri.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { copyObjectText } from '../../../design/objects/copy-object-text.ts';
import { ZvConditionBadge } from '../../../design/product/condition-badge.tsx';
import { ZvPrice } from '../../../design/product/price.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import { ZvStockBadge } from '../../../design/product/stock-badge.tsx';
import { ZvCodeFont } from '../../../design/text/code-font.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { watchSize } from '../../../toolkit/watch-size.ts';
import { parseProductQr } from '../parse-product-qr.ts';
import { productQrLink } from '../product-qr-link.ts';
import { GalleryProductQr } from './gallery-product-qr.tsx';
import { ProductQrReveal } from './product-qr-reveal.tsx';
import styles from './show-gallery-product-qr.module.css';

/** Shows the code of a product over the page; ends when it has closed. Nothing happens for a link that is not its own. */
export async function showGalleryProductQr(
  { stack }: { readonly stack: PageStackController },
  product: Product,
  link: Uri,
  feedback: PlayFeedback,
): Promise<void> {
  const text = link.toString();
  // Compared as text, because two Uri objects for the same link are not identical. The check
  // stands before the cue, so a refused link gives no feedback either.
  if (text !== productQrLink(product).toString() || !parseProductQr(text)) return;
  feedback('select');
  // Waits for the dialog to close, by the close button, the second touch on the code or any other
  // way that the route ends.
  await showDialog(stack, {
    label: product.name,
    width: 360,
    view: (route) => (
      <ProductQr product={product} link={link} feedback={feedback} onClose={() => route.close()} />
    ),
  });
}

interface ProductQrProps {
  readonly product: Product;
  readonly link: Uri;
  readonly feedback: PlayFeedback;
  /**
   * Closes the route; both the close button and the second touch on the code call it.
   */
  readonly onClose: () => void;
}

function ProductQr({ product, link, feedback, onClose }: ProductQrProps) {
  const context = useViewContext();
  const [isMinimized, setMinimized] = useState(false);
  const room = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  // The first width is read before the browser paints, so the code does not show at side 0 for a
  // moment. The watcher follows later changes, and what it returns is the clean-up that ends the
  // watching.
  useLayoutEffect(() => {
    if (!room.current) return;
    setWidth(room.current.clientWidth);
    return watchSize(room.current, (size) => setWidth(size.width));
  }, []);
  // The minimized state is not undone while the dialog is open: the first touch shrinks the code
  // and the next one closes it. Each gives its cue before it acts.
  const press = () => {
    feedback('select');
    if (isMinimized) onClose();
    else setMinimized(true);
  };
  return (
    <div className={styles.sheet}>
      <div className={styles.head}>
        <div role="img" aria-label={product.name} className={styles.name}>
          <ZvProductName text={product.cardCaption} />
        </div>
        <IconButton icon="close" label="بستن کد QR" onClick={onClose} />
      </div>
      <div ref={room} className={styles.room}>
        <button
          type="button"
          className={styles.panel}
          aria-label={isMinimized ? 'بازگشت به تصویر کالا' : 'کوچک‌کردن کد QR'}
          onClick={press}
        >
          <ProductQrReveal>
            <GalleryProductQr link={link} side={sideOf(width, isMinimized)} data-key="gallery-qr-panel" />
          </ProductQrReveal>
        </button>
      </div>
      <QrDetails product={product} />
      <Button
        variant="text"
        icon="content_copy"
        onClick={() => void copyObjectText(context, link.toString(), 'پیوند کالا کپی شد.')}
      >
        کپی پیوند کالا
      </Button>
    </div>
  );
}

/** The frame around the code takes 12 of the points that there are. */
function sideOf(width: number, isMinimized: boolean): number {
  // A room of 280 gives 268, one of 360 is held at 280, and a minimized code gets 148. A room of
  // 100 gives 88 in both states. The lower bound of 0 covers the time before the width is known,
  // when 0 - 12 would be negative.
  return Math.min(Math.max(0, width - 12), isMinimized ? 148 : 280);
}

/** What tells this product from others like it. */
function QrDetails({ product }: { product: Product }) {
  const { condition, modelLabel, partNumber, inStock, price } = product;
  const sku = product.sku.trim();
  // A code of only spaces counts as none, and the codes from cardCodes() take its place. They also
  // serve as React keys below, so they need to differ from one another.
  const codes = sku === '' ? product.cardCodes() : [sku];
  // Rows without a value are left out, except the last: it shows the price when the product is in
  // stock and has one, and the stock badge otherwise. A price of 0 still counts as a price, since
  // the test is for undefined.
  return (
    <dl className={styles.details}>
      {modelLabel !== '' && (
        <Detail label={partNumber === '' ? 'مدل' : 'پارت‌نامبر'}>
          <Model label={modelLabel} />
        </Detail>
      )}
      {condition && (
        <Detail label="وضعیت کالا">
          <ZvConditionBadge condition={condition} compact />
        </Detail>
      )}
      {codes.length > 0 && (
        <Detail label={codes.length > 1 ? 'کد مدل‌ها' : 'کد کالا'}>
          {codes.map((code) => (
            <ZvSku key={code} code={code} />
          ))}
        </Detail>
      )}
      {inStock && price !== undefined ? (
        <Detail label="قیمت">
          <ZvPrice product={product} fontSize={17} />
        </Detail>
      ) : (
        <Detail label="موجودی">
          <ZvStockBadge product={product} compact />
        </Detail>
      )}
    </dl>
  );
}

/**
 * The div keeps a term and its value together as one row of the list; the value may hold several
 * codes.
 */
function Detail({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className={styles.detail}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/**
 * The label is a button that copies itself. It is set from left to right in its own `bdi`, so the
 * Persian text around it does not reorder its letters and digits.
 */
function Model({ label }: { label: string }) {
  // Runs on every render, so it has to tolerate repeated calls.
  ZvCodeFont.registerLicense();
  const context = useViewContext();
  return (
    <button
      type="button"
      className={styles.model}
      aria-description="برای کپی ضربه بزنید"
      onClick={() => void copyObjectText(context, label, 'کپی شد.')}
    >
      <bdi dir="ltr">{label}</bdi>
    </button>
  );
}
