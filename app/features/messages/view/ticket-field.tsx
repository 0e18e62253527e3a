/*
 * Turns the description of one field into a control and ties it to the thread's draft. Value and
 * error are looked up under the field's key, and a change goes back through `thread.edit` under
 * the same key, so nothing is kept here. Select and checkbox return early; any other type ends as
 * a text input.
 */
import { textForm } from '../../../base/json.ts';
import { Select } from '../../../toolkit/controls/select.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import { TickField } from '../../../toolkit/controls/tick-field.tsx';
import type { RequestField } from '../../requests/request-field.ts';
import type { MessageThreadController } from '../message-thread-controller.ts';
import styles from './ticket-field.module.css';

/** Form field of a new conversation, by its type in the schema. */
export function TicketField({
  field,
  thread,
}: {
  field: RequestField;
  thread: Readonly<MessageThreadController>;
}) {
  const { key, type, label, required, options } = field;
  const { draft, fieldErrors, editable } = thread;
  const value = textForm(draft[key]);
  const error = fieldErrors[key];
  const edit = (text: string) => thread.edit(key, text);
  if (type === 'select') {
    return (
      <Select
        label={label}
        required={required}
        items={options.map((option) => ({
          ...option,
          content: <span className={styles.option}>{option.label}</span>,
        }))}
        value={value}
        onChange={edit}
        error={error}
        disabled={!editable}
      />
    );
  }
  // The draft holds a tick as text: `yes` when set, empty when cleared. Any other text shows as
  // not ticked.
  if (type === 'checkbox') {
    return (
      <TickField
        title={label}
        required={required}
        checked={value === 'yes'}
        onChange={(checked) => edit(checked ? 'yes' : '')}
        error={error}
        disabled={!editable}
      />
    );
  }
  // Shared by both text inputs, so that they differ in looks and keyboard but not in limits.
  const common = {
    label,
    required,
    value,
    onChange: edit,
    error,
    disabled: !editable,
    maxLength: field.maxLength,
  };
  // The key `body` gets the tall input whatever its type says. A number only asks for a decimal
  // keyboard; its text is passed on unchecked.
  return key === 'body' || type === 'textarea' ? (
    <TextArea {...common} rows={5} className={styles.long} />
  ) : (
    <TextField {...common} {...(type === 'number' && { inputMode: 'decimal' })} />
  );
}
