/*
 * Puts the question in a dialog and gives the answer by closing its route: true for the request,
 * false for cancelling.
 */
import { Button } from '../../../toolkit/controls/button.tsx';
import { AlertDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import { zvMixedTextSpan } from '../../text/mixed-text.tsx';

/** Asks whether the shop should really take a photo. */
export function PhotoQuestion({ route, name }: { route: StackRoute<boolean>; name: string | undefined }) {
  // Without a name the text speaks of this very product; with one, the name stands in quotation
  // marks and passes through zvMixedTextSpan. Only undefined counts as no name.
  return (
    <AlertDialog
      title="درخواست عکس کالا"
      actions={
        <>
          <Button variant="text" onClick={() => route.close(false)}>
            انصراف
          </Button>
          <Button variant="primary" decisive icon="outlined/add_a_photo" onClick={() => route.close(true)}>
            ثبت درخواست
          </Button>
        </>
      }
    >
      {name === undefined
        ? 'درخواست عکس‌برداری برای همین کالا ثبت شود؟'
        : zvMixedTextSpan(`درخواست عکس‌برداری برای «${name}» ثبت شود؟`)}
    </AlertDialog>
  );
}
