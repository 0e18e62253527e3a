import { copyObjectText } from '../objects/copy-object-text.ts';
import { useViewContext } from '../use-view-context.tsx';
import { ZvBarcodeIcon } from './barcode-icon.tsx';
import styles from './sku.module.css';

/** A code of so many letters is never cut. */
const surelyFits = 8;

const barcode = <ZvBarcodeIcon size={14} />;

/** An item code. A touch copies it, or does what `onCopy` does instead. */
export function ZvSku({
  code,
  onCopy,
  'data-key': dataKey,
}: {
  code: string;
  onCopy?: (() => void) | undefined;
  'data-key'?: string;
}) {
  const context = useViewContext();
  if (code === '') return null;
  const copy = () => void copyObjectText(context, code, 'کد کالا کپی شد.', { publicSku: true });
  return (
    <button
      type="button"
      className={styles.sku}
      data-key={dataKey}
      aria-label={`کد کالا ${code}`}
      aria-description="برای کپی ضربه بزنید"
      onClick={onCopy ?? copy}
    >
      {barcode}
      <bdi dir="ltr" className={code.length > surelyFits ? styles.long : undefined}>
        {code}
      </bdi>
    </button>
  );
}
