/*
 * Shows the report dialog for one photo and leaves the sending to a PhotoReport. Typing goes into
 * the report through edit and the button calls submit; the report then notifies, and the dialog
 * draws itself again from its status. The draft comes from outside, so it can outlive the dialog.
 */
import { useState } from 'react';
import { ZvImage } from '../../../design/photos/image.tsx';
import type { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { TextArea } from '../../../toolkit/controls/text-field.tsx';
import { AlertDialog } from '../../../toolkit/overlays/dialog.tsx';
import { useBackGuard, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { GalleryReportDraft } from '../gallery-report-draft.ts';
import { longestReport, PhotoReport, type SendReport } from '../photo-report.ts';
import styles from './gallery-photo-report.module.css';

/** The inside of the dialog in which a shopper tells what is wrong with a photo. */
export function GalleryPhotoReport({
  target,
  previewUrl,
  draft,
  send,
}: {
  target: GalleryPhotoTarget;
  previewUrl: string;
  draft: GalleryReportDraft;
  send: SendReport;
}) {
  const { route } = useRoute();
  // Made once for as long as the dialog is mounted. Other props on a later render would not reach
  // it.
  const [report] = useState(() => new PhotoReport(target, draft, send));
  const { text, status, sending, message } = useListenable(report);
  // Asks the report itself and not the rendered value, so the answer is right even between a
  // change and the next render.
  useBackGuard(() => report.sending);
  // A queued report hides the text field and turns the button into a check of its status, which
  // goes through submit as well. Once accepted, the close button is the one that remains.
  return (
    <AlertDialog
      title="گزارش اشکال تصویر"
      actions={
        <>
          <Button variant="text" busy={sending} onClick={() => route?.close()}>
            بستن
          </Button>
          {status !== 'accepted' && (
            <Button busy={sending} disabled={!report.canSubmit} onClick={() => void report.submit()}>
              {status === 'queued' ? 'بررسی وضعیت' : 'ارسال گزارش'}
            </Button>
          )}
        </>
      }
    >
      <div className={styles.content}>
        <div className={styles.photo}>
          <ZvImage url={previewUrl} width={80} height={80} radius={12} compactFeedback />
        </div>
        {status !== 'accepted' && status !== 'queued' && (
          <TextArea
            label="توضیح اشکال"
            className={styles.text}
            rows={2}
            maxLength={longestReport}
            value={text}
            readOnly={report.isReadOnly}
            onChange={(next) => report.edit(next)}
          />
        )}
        <p role="status" className={styles.message}>
          {message}
        </p>
        {sending && <LinearProgress label="ارسال گزارش" />}
      </div>
    </AlertDialog>
  );
}
