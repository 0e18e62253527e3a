import { textForm } from '../../../base/json.ts';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { Select } from '../../../toolkit/controls/select.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import type { RequestField } from '../../requests/request-field.ts';
import type { MessageThreadController } from '../message-thread-controller.ts';
import styles from './ticket-field.module.css';

/** One field of a new conversation. */
export function TicketField({ field, thread }: { field: RequestField; thread: MessageThreadController }) {
  const { key, type, options } = field;
  const { draft, fieldErrors, editable } = thread;
  const label = field.required ? `${field.label} *` : field.label;
  const value = textForm(draft[key]);
  const error = fieldErrors[key];
  const edit = (text: string) => thread.edit(key, text);
  if (type === 'select') {
    return (
      <Select
        label={label}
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
  if (type === 'checkbox') {
    return (
      <div className={styles.tick}>
        <CheckboxTile
          title={label}
          checked={value === 'yes'}
          onChange={(checked) => edit(checked ? 'yes' : '')}
          invalid={error !== undefined}
          disabled={!editable}
        />
        {error !== undefined && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </div>
    );
  }
  const common = { label, value, onChange: edit, error, disabled: !editable, maxLength: field.maxLength };
  return key === 'body' || type === 'textarea' ? (
    <TextArea {...common} rows={5} className={styles.long} />
  ) : (
    <TextField {...common} {...(type === 'number' && { inputMode: 'decimal' })} />
  );
}
