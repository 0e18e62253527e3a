import type { BoardPin } from '../../../domain/pinout-section.ts';
import { pinoutWords } from '../pin-texts.ts';
import { PinFacts, PinHeading } from './pin-facts.tsx';
import styles from './pinout-table.module.css';

/** Every pin with all that is known of it, in the order of the board's own list. */
export function PinoutTable({ pins }: { pins: readonly BoardPin[] }) {
  return (
    <table className={styles.table}>
      <thead>
        <tr>
          <th className={styles.pin}>{pinoutWords('pin')}</th>
          <th>{pinoutWords('details')}</th>
        </tr>
      </thead>
      <tbody>
        {pins.map((pin) => (
          <tr key={`${pin.row} ${pin.column}`}>
            <td>
              <PinHeading pin={pin} />
            </td>
            <td>
              <PinFacts pin={pin} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
