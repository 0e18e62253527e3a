/*
 * Draws the part of the form where the shopper chooses, changes or removes the file. The limits
 * come from the schema; the fault, the remaining time and the actions behind the buttons come from
 * the controller. Progress is read from the attachment, whose offset is how much of its size has
 * been uploaded. Nothing is kept here, so new state shows only when the card is drawn again.
 */
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import type { RequestAttachment } from '../request-attachment.ts';
import type { RequestController } from '../request-controller.ts';
import type { RequestFormSchema } from '../request-form-schema.ts';
import styles from './request-attachment-card.module.css';
import { RequestNotice } from './request-notice.tsx';

/**
 * Of 1024 × 1024 bytes: the largest limit that the schema allows, 20,971,520, reads as exactly 20.
 */
const megabyte = 1_048_576;

/** The file that goes with a request: which ones are taken, the chosen one, and how much of it is with the shop. */
export function RequestAttachmentCard({
  form,
  schema,
  attachment,
}: {
  form: Readonly<RequestController>;
  schema: RequestFormSchema;
  attachment: RequestAttachment | undefined;
}) {
  const { extensions, maxBytes, uploadRequired } = schema;
  // 'pcb' asks for Gerber files, any other form type for a list of parts; icon and heading follow
  // this.
  const isBoard = form.formType === 'pcb';
  // The same key under which the schema's validate reports a missing required file.
  const fault = form.fieldErrors.get('attachment');
  return (
    <Card className={styles.card} data-field="attachment">
      <div className={styles.head}>
        <Icon name={isBoard ? 'layers' : 'attach_file'} className={styles.icon} />
        <div>
          <h3 className={styles.title}>{isBoard ? 'فایل فشرده Gerber' : 'BOM یا لیست خرید'}</h3>
          <p className={styles.line}>
            <bdi dir="ltr">{extensions.map((extension) => extension.toUpperCase()).join(' · ')}</bdi>
            <br />
            {`حداکثر ${Math.floor(maxBytes / megabyte)} مگابایت${uploadRequired ? '' : ' · اختیاری'}`}
          </p>
        </div>
      </div>
      <div className={styles.buttons}>
        <Button
          variant="outlined"
          icon="folder_open"
          busy={form.busy}
          disabled={!form.editable}
          onClick={() => void form.pickFile()}
        >
          {attachment ? 'تغییر فایل' : 'انتخاب فایل'}
        </Button>
        {attachment && (
          <Button
            variant="text"
            busy={form.busy}
            disabled={!form.editable}
            onClick={() => void form.removeFile()}
          >
            حذف فایل
          </Button>
        )}
      </div>
      {/* Below the buttons, which stay under the finger while it comes and changes. */}
      {attachment && <ChosenFile file={attachment} eta={form.eta} />}
      {fault !== undefined && <RequestNotice text={fault} isError />}
    </Card>
  );
}

/**
 * Bar and percentage appear once the upload has an id. At 524,288 of 1,048,576 bytes the bar
 * stands at 0.5 and the text at 50; a size below 1 gives 0 for both, since 0 / 0 is no number. The
 * text is rounded, so 99.6 already reads 100, but the words for a finished file wait for the state
 * 'complete'.
 */
function ChosenFile({ file, eta }: { file: RequestAttachment; eta: number | undefined }) {
  const { name, size, offset, state, uploadId } = file;
  return (
    <div className={styles.file}>
      <bdi dir="ltr" className={styles.name}>
        {name}
      </bdi>
      <bdi dir="ltr" className={styles.line}>{`${(size / megabyte).toFixed(2)} MB`}</bdi>
      {uploadId !== undefined && (
        <>
          <LinearProgress
            value={size < 1 ? 0 : offset / size}
            label="بارگذاری فایل"
            className={styles.progress ?? ''}
          />
          <span>
            {state === 'complete'
              ? 'فایل آماده ارسال درخواست است.'
              : `${size < 1 ? 0 : Math.round((offset * 100) / size)}٪ بارگذاری شده`}
          </span>
        </>
      )}
      {eta !== undefined && <span className={styles.line}>{`حدود ${eta} ثانیه باقی مانده`}</span>}
    </div>
  );
}
