/*
 * Opens one of two dialogs over the given page stack and turns the choice into a plain boolean. A
 * number of rows leads to a dialog with a refusing and a confirming button; undefined leads to a
 * notice that can only be dismissed.
 */
import { Button } from '../../../toolkit/controls/button.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/** Tells of a file that has come, and asks whether to look at it. Without a number of rows it could not be read. */
export async function askAboutCatalog(
  stack: PageStackController,
  rows: number | undefined,
): Promise<boolean> {
  // Compared with undefined instead of tested for falsiness, so a readable file with 0 rows still
  // gets the question.
  const answer = await showDialog<boolean>(stack, {
    view: (route) =>
      rows === undefined ? (
        <AlertDialog
          title="فایل خوانده نشد"
          actions={
            <Button variant="text" onClick={() => route.close(false)}>
              بستن
            </Button>
          }
        >
          ساختار یا محتوای فایل معتبر نیست. فهرست فروشگاه تغییری نکرد.
        </AlertDialog>
      ) : (
        <AlertDialog
          title="فهرست دریافتی"
          actions={
            <>
              <Button variant="text" onClick={() => route.close(false)}>
                کنار گذاشتن
              </Button>
              <Button onClick={() => route.close(true)}>مشاهدهٔ فهرست</Button>
            </>
          }
        >
          {`${rows} کالا و مدل در این فایل است. منبع فایل تأیید نشده است. فقط نام و کدها را می‌توانید ببینید و جستجو کنید. اطلاعات فروشگاه تغییری نمی‌کند.`}
        </AlertDialog>
      ),
  });
  // Anything but an explicit true counts as a refusal, so callers never meet a missing answer.
  return answer === true;
}
