import { useState } from 'react';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Form, useFieldFault } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { AlertDialog } from '../../../toolkit/overlays/dialog.tsx';
import { AddressLocation } from '../address-location.ts';
import { coordinateInput } from '../coordinate-input.ts';
import styles from './coordinates-dialog.module.css';

/** Dialog for latitude and longitude; closes without a point when the shopper cancels. */
export function CoordinatesDialog({
  initial,
  onClose,
}: {
  initial: AddressLocation | undefined;
  onClose: (point?: AddressLocation) => void;
}) {
  const [checks] = useState(() => new FormChecks());
  const [lat, setLat] = useState(initial?.lat.toFixed(6) ?? '');
  const [lon, setLon] = useState(initial?.lon.toFixed(6) ?? '');
  const choose = () => {
    if (!checks.validate()) return;
    onClose(new AddressLocation(coordinateInput(lat) ?? 0, coordinateInput(lon) ?? 0));
  };
  return (
    <AlertDialog
      title="ورود مختصات"
      actions={
        <>
          <Button variant="text" onClick={() => onClose()}>
            انصراف
          </Button>
          <Button onClick={choose}>انتخاب نقطه</Button>
        </>
      }
    >
      <Form checks={checks} className={styles.fields}>
        <CoordinateField label="عرض جغرافیایی" limit={90} value={lat} onChange={setLat} enterKeyHint="next" />
        <CoordinateField
          label="طول جغرافیایی"
          limit={180}
          value={lon}
          onChange={setLon}
          enterKeyHint="done"
          onSubmit={choose}
        />
      </Form>
    </AlertDialog>
  );
}

function CoordinateField({
  limit,
  ...field
}: {
  label: string;
  /** Degrees to both sides. */
  limit: number;
  value: string;
  onChange: (text: string) => void;
  enterKeyHint: 'next' | 'done';
  onSubmit?: () => void;
}) {
  const fault = useFieldFault(() => {
    const degrees = coordinateInput(field.value);
    return degrees !== undefined && Math.abs(degrees) <= limit ? undefined : 'مختصات معتبر وارد کنید';
  });
  return <TextField {...field} dir="ltr" inputMode="decimal" autoComplete="off" error={fault} />;
}
