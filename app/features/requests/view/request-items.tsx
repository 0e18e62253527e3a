/*
 * Edits a field whose value is a list of parts, with a card for each row. The controller holds the
 * rows; each edit, addition or removal builds a new array and hands it to form.change, and nothing
 * is kept here. A removal also offers an undo by toast, for as long as the list remains as the
 * removal left it.
 */
import type { JsonObject } from '../../../base/json.ts';
import { requestUuid } from '../../../base/uuid.ts';
import { offerWhile } from '../../../design/toasts/offer-while.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import type { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { afterTask } from '../../../toolkit/frames.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { say } from '../../../toolkit/say.ts';
import { type RequestController, rowId } from '../request-controller.ts';
import type { RequestField } from '../request-field.ts';
import { fieldValue, type RequestFormSchema } from '../request-form-schema.ts';
import { withDrawnKeys } from './drawn-keys.ts';
import { RequestControl } from './request-control.tsx';
import styles from './request-items.module.css';
import { RequestNotice } from './request-notice.tsx';

/** A list of parts, one card for each. */
export function RequestItems({
  form,
  context,
  checks,
  field,
}: {
  form: Readonly<RequestController>;
  /** Of the page: a part can still come back once another step is shown. */
  context: ViewContext;
  checks: FormChecks;
  field: RequestField;
}) {
  const { key } = field;
  const { schema, editable, fieldErrors } = form;
  const stack = usePageStack();
  const rows = form.rowsOf(key);
  const fault = fieldErrors.get(key);
  // The rows are read again at the time of the edit, so that a change made since the last render
  // isn't lost. Rows other than the edited one keep their identity.
  const edit = (index: number, part: JsonObject) =>
    form.change(
      key,
      form.rowsOf(key).map((row, other) => (other === index ? { ...row, ...part } : row)),
    );
  const add = (schema: RequestFormSchema) => {
    // The length before adding is the index of the new row: with two rows there, the new one is 2
    // and its first field is named `${key}.2.` and the part's key. The row gets its rowId after
    // the defaults, so that they can't replace it.
    const { length } = form.rowsOf(key);
    form.change(key, [...form.rowsOf(key), { ...schema.itemDefaults(field), [rowId]: requestUuid() }]);
    // Whoever adds a part goes on to write it.
    afterTask(() => checks.showField(`${key}.${length}.${field.fields[0]?.key}`));
  };
  const remove = (index: number) => {
    const before = [...form.rowsOf(key)];
    // toSpliced leaves `before` whole, which restore needs to bring the row back at its old place.
    const left = before.toSpliced(index, 1);
    form.change(key, left);
    const restore = () => {
      form.change(key, before);
      say('قطعه برگشت.');
    };
    // The key of the toast carries the field's key, so that two lists of parts don't share one.
    const toast = ZvToast.show(context, 'قطعه حذف شد.', {
      key: `request-undo ${key}`,
      action: { label: 'بازگردانی', onPressed: restore },
    });
    // Whatever is written from now on is worth more than the row.
    const isAsLeft = () => form.editable && form.draft?.values[key] === left;
    // isAsLeft compares by identity, not by content: any change to this list brings a new array
    // and ends the offer, even if the text were typed back. It relies on form.change keeping the
    // very array it was given.
    offerWhile(context, toast, () => context.isCurrent && isAsLeft(), stack, form);
  };
  // A fault under the plain key concerns the whole list and stands on top; one under key, index
  // and part goes to its control. Cards are keyed by rowId and not by index, so that removing the
  // first row doesn't hand its controls to the second.
  return (
    <div data-field={key} className={styles.items}>
      {fault !== undefined && <RequestNotice text={fault} isError />}
      {rows.map((row, index) => (
        <Card key={String(row[rowId])} className={styles.row}>
          <div className={styles.head}>
            <h3 className={styles.title}>{`قطعه ${index + 1}`}</h3>
            <IconButton
              icon="close"
              label={`حذف قطعه ${index + 1}`}
              disabled={!editable}
              onClick={() => remove(index)}
            />
          </div>
          {withDrawnKeys(field.fields, (part) => part.key).map(({ drawnKey, item: part }) => (
            <RequestControl
              key={drawnKey}
              field={part}
              name={`${key}.${index}.${part.key}`}
              value={fieldValue(row, part.key)}
              error={fieldErrors.get(`${key}.${index}.${part.key}`)}
              enabled={editable}
              onChange={(name, value) => edit(index, { [name]: value })}
            />
          ))}
        </Card>
      ))}
      {schema && rows.length < schema.maxItems && (
        <Button variant="outlined" icon="add" disabled={!editable} onClick={() => add(schema)}>
          افزودن قطعه
        </Button>
      )}
    </div>
  );
}
