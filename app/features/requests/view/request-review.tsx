/*
 * Sums up the draft in a card, as a list of labels and values with the name of the attached file
 * below. The schema gives the fields and their order, the draft their values, and `reviewed` turns
 * each value into text. Two buttons lead back to the first steps through onStage.
 */
import { type JsonObject, type JsonValue, objectList, textForm } from '../../../base/json.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { contactKeys } from '../contact-defaults.ts';
import type { RequestDraft } from '../request-draft.ts';
import type { RequestField } from '../request-field.ts';
import { fieldValue, type RequestFormSchema } from '../request-form-schema.ts';
import { withDrawnKeys } from './drawn-keys.ts';
import styles from './request-review.module.css';

/** All that was filled in, once more before it is sent. */
export function RequestReview({
  schema,
  draft,
  busy,
  onStage,
}: {
  schema: RequestFormSchema;
  draft: RequestDraft;
  /**
   * While true, both buttons that lead back are shown as busy.
   */
  busy: boolean;
  onStage: (stage: number) => void;
}) {
  // Contact fields and consent are left out because the review step shows them as controls above
  // and below this card.
  return (
    <Card className={styles.card}>
      <h3 className={styles.title}>خلاصه درخواست</h3>
      <dl className={styles.list}>
        {withDrawnKeys(
          schema.fields.filter(({ key }) => !contactKeys.includes(key) && key !== 'consent'),
          ({ key }) => key,
        ).map(({ drawnKey, item: field }) => (
          <div key={drawnKey}>
            <dt>{field.label}</dt>
            <dd>
              <bdi>{reviewed(field, fieldValue(draft.values, field.key))}</bdi>
            </dd>
          </div>
        ))}
      </dl>
      {draft.attachment ? (
        <bdi dir="ltr" className={styles.file}>
          {draft.attachment.name}
        </bdi>
      ) : (
        <span>بدون فایل</span>
      )}
      <div className={styles.buttons}>
        <Button variant="text" busy={busy} onClick={() => onStage(0)}>
          ویرایش مشخصات
        </Button>
        <Button variant="text" busy={busy} onClick={() => onStage(1)}>
          ویرایش فایل و توضیحات
        </Button>
      </div>
    </Card>
  );
}

function reviewed({ type, options }: RequestField, value: JsonValue | undefined): string {
  // Lists come first, as they are no single text. Each row takes two lines, and the rows are
  // joined by a line break.
  if (type === 'items') return objectList(value).map(itemLine).join('\n');
  const text = textForm(value);
  // Shows the option's label instead of the stored value; a value that no option has becomes a
  // dash.
  if (type === 'select') return options.find((option) => option.value === text)?.label ?? '—';
  // Text of nothing but spaces counts as empty, but other text is shown untrimmed.
  return text.trim() === '' ? '—' : text;
}

function itemLine(row: JsonObject): string {
  // The names on the left follow the order of the keys on the right; change both together.
  const [part, name, quantity, url] = ['part_number', 'name', 'quantity', 'url'].map((key) =>
    textForm(fieldValue(row, key)),
  );
  // Part 'R1', name 'resistor' and quantity '5' give "R1 resistor · 5", with the url on the line
  // below, which stays empty when there is none.
  return `${part} ${name} · ${quantity}\n${url}`;
}
