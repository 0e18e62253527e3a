import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { ModalTitle } from '../../../toolkit/overlays/modal-frame.tsx';
import { showSheet } from '../../../toolkit/overlays/sheet.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { ConnectionQuestion } from './confirm-connection.ts';
import { FileLabel } from './transfer-card.tsx';
import styles from './update-questions.module.css';

/** Asks whether the package may come over a connection that may cost money. */
export function askConnection(
  stack: PageStackController,
  { text, size }: ConnectionQuestion,
): Promise<boolean | undefined> {
  return showSheet<boolean>(stack, {
    width: 560,
    view: (route) => (
      <div className={styles.question}>
        <Icon name="data_usage" size={40} className={styles.icon ?? ''} />
        <ModalTitle>دریافت با این اتصال؟</ModalTitle>
        <p>{text}</p>
        <p className={styles.size}>حجم فایل کامل: {size}</p>
        <Button wide icon="download" onClick={() => route.close(true)}>
          دریافت این نسخه
        </Button>
        <Button wide variant="text" onClick={() => route.close(false)}>
          انتظار برای اتصال نامحدود
        </Button>
      </div>
    ),
  });
}

/** Asks before what has arrived of a package is deleted. */
export function askDiscard(stack: PageStackController, fileName: string): Promise<boolean | undefined> {
  return showDialog<boolean>(stack, {
    view: (route) => (
      <AlertDialog
        icon={<Icon name="delete" />}
        title="دریافت لغو شود؟"
        actions={
          <>
            <Button variant="text" data-key="update-keep-download" onClick={() => route.close(false)}>
              بازگشت
            </Button>
            <Button danger data-key="update-confirm-cancel" onClick={() => route.close(true)}>
              لغو و حذف فایل
            </Button>
          </>
        }
      >
        <FileLabel name={fileName} />
        <p>
          با لغو، فایل ناقص حذف می‌شود و دریافت بعدی از ابتدا خواهد بود. برای حفظ فایل، از «توقف دریافت»
          استفاده کنید.
        </p>
      </AlertDialog>
    ),
  });
}
