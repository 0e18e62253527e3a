import type { ViewContext } from '../../../design/view-context.ts';
import type { StoreLink } from '../../../domain/store-link.ts';
import type { Channels } from '../../../platform/platform.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { isEnvelope, isPairingCode } from '../../line-exchange/exchange-codes.ts';
import { isVisible, type ScanPurpose, scanCode } from '../code-scan.ts';
import { parseProductQr } from '../parse-product-qr.ts';
import styles from './product-qr-scanner.module.css';

/** The view that wants to scan, and where it says how that went. */
export interface ScanContext extends Pick<ViewContext, 'mounted' | 'isCurrent'> {
  readonly stack: PageStackController;
}

type ScannerChannels = Pick<Channels, 'invoke'>;

/** Scans the QR code of a product; gives its link once the shopper wants to open it. */
export async function scanProductQr(
  context: ScanContext,
  channels: ScannerChannels,
): Promise<StoreLink | undefined> {
  const link = await scan('scan', context, channels, parseProductQr);
  if (!link || !isVisible(context)) return undefined;
  const isWanted = await askToOpen(context, link);
  return isWanted && isVisible(context) ? link : undefined;
}

/** Scans the pairing code of a phone that wants to receive a list. */
export function scanPeerPairing(
  context: ScanContext,
  channels: ScannerChannels,
): Promise<string | undefined> {
  return scan('pair', context, channels, (text) => (isPairingCode(text) ? text : undefined));
}

/** Scans the encrypted list that another phone shows. */
export function scanPeerEnvelope(
  context: ScanContext,
  channels: ScannerChannels,
): Promise<string | undefined> {
  return scan('envelope', context, channels, (text) => (isEnvelope(text) ? text : undefined));
}

/** Prepares the camera before the shopper needs it; true when it is ready. */
export async function preparePeerCamera(context: ScanContext, channels: ScannerChannels): Promise<boolean> {
  return (await scan<true>('preparePeer', context, channels, () => undefined, true)) ?? false;
}

function scan<T>(
  purpose: ScanPurpose,
  context: ScanContext,
  channels: ScannerChannels,
  read: (text: string) => T | undefined,
  ready?: T,
): Promise<T | undefined> {
  const showFailure = (message: string) =>
    showDialog(context.stack, {
      view: (route) => (
        <AlertDialog
          icon={<Icon name="qr_code_scanner" />}
          title="اسکن انجام نشد"
          actions={
            <Button variant="text" onClick={() => route.close()}>
              بستن
            </Button>
          }
        >
          {message}
        </AlertDialog>
      ),
    });
  return scanCode(purpose, { view: context, channels, read, ready, showFailure });
}

function askToOpen({ stack }: ScanContext, link: StoreLink): Promise<boolean | undefined> {
  const { label, value, dir } = nameOf(link);
  return showDialog<boolean>(stack, {
    view: (route) => (
      <AlertDialog
        icon={<Icon name="qr_code_scanner" />}
        title="کالای زلورا پیدا شد"
        actions={
          <>
            <Button variant="text" onClick={() => route.close(false)}>
              انصراف
            </Button>
            <Button icon="inventory_2" onClick={() => route.close(true)}>
              مشاهدهٔ کالا
            </Button>
          </>
        }
      >
        {label}
        <div className={styles.value} dir={dir}>
          {value}
        </div>
      </AlertDialog>
    ),
  });
}

/** Codes and numbers run from left to right, whatever stands around them. */
function nameOf({ code, productId, uri }: StoreLink) {
  if (code !== undefined) return { label: 'کد کالا', value: code, dir: 'ltr' };
  if (productId !== undefined) return { label: 'شناسهٔ کالا', value: productId, dir: 'ltr' };
  return { label: 'صفحهٔ کالا', value: uri.pathSegments?.[1] };
}
