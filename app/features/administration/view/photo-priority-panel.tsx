/*
 * Shows the priority a product has now and a group of tiles for choosing another. Each tile comes
 * from photoPriorities, and a choice goes only into chosenPriority of the shared manager state,
 * from which the marked tile is then drawn.
 */
import { RadioTile } from '../../../toolkit/controls/list-tile.tsx';
import { RadioGroup } from '../../../toolkit/controls/radio.tsx';
import { type PhotoPriority, photoPriorities } from '../photo-records.ts';
import type { PhotoManagerState } from './photo-manager-state.ts';
import { priorityName } from './photo-manager-words.ts';
import styles from './photo-priority-panel.module.css';

/** How urgently the product is to be photographed. */
export function PhotoPriorityPanel({ state }: { state: PhotoManagerState }) {
  const { priority, chosenPriority } = state;
  // Until the state holds a priority nothing is drawn, which also lets the text below read
  // priority.priority without a check.
  if (!priority) return null;
  return (
    <div className={styles.panel}>
      <p className={styles.present}>{`اولویت فعلی سایت • ${priorityName(priority.priority)}`}</p>
      <RadioGroup<PhotoPriority>
        label="اولویت عکاسی"
        className={styles.choices}
        value={chosenPriority}
        onChange={(chosen) =>
          state.change(() => {
            // The current priority stays as it is; only the choice beside it changes.
            state.chosenPriority = chosen;
          })
        }
      >
        {photoPriorities.map((value) => (
          <div
            key={priorityName(value)}
            className={styles.choice}
            data-chosen={value === chosenPriority || undefined}
          >
            <RadioTile title={priorityName(value)} value={value} disabled={!state.choosingPriority} />
          </div>
        ))}
      </RadioGroup>
    </div>
  );
}
