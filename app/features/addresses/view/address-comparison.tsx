import { type JsonValue, textForm } from '../../../base/json.ts';
import { AddressLocation } from '../address-location.ts';
import styles from './address-comparison.module.css';

/** Compares values in rows, each with its caption. */
export function AddressComparison({ rows }: { rows: readonly (readonly [caption: string, JsonValue])[] }) {
  return (
    <dl className={styles.rows}>
      {rows.map(([caption, value]) => (
        <div key={caption}>
          <dt>{caption}</dt>
          <dd>{shown(value)}</dd>
        </div>
      ))}
    </dl>
  );
}

function shown(value: JsonValue) {
  const point = AddressLocation.fromJson(value);
  if (point) return <bdi dir="ltr">{point.coordinates}</bdi>;
  return textForm(value).trim() || 'خالی';
}
