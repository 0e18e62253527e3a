/*
 * Words the last question from the manager's state and changes nothing itself. On the priority
 * panel it names the chosen priority; otherwise it compares the draft's choices with its base and
 * lists the roles that differ, so a change made under another role's tab is shown as well.
 */
import { sameItems } from '../../../base/same-items.ts';
import { photoRoles } from '../photo-candidate.ts';
import styles from './photo-confirmation.module.css';
import type { PhotoManagerState } from './photo-manager-state.ts';
import { priorityName, roleNames } from './photo-manager-words.ts';

/** What a save will change, before it does. */
export function PhotoConfirmation({ state }: { state: PhotoManagerState }) {
  return (
    <div className={styles.confirmation}>
      <h3 className={styles.title}>تأیید نهایی</h3>
      {state.onPriority ? (
        <p>{`اولویت عکاسی به «${priorityName(state.chosenPriority)}» تغییر کند؟`}</p>
      ) : (
        <PhotoChanges state={state} />
      )}
    </div>
  );
}

function PhotoChanges({ state: { draft } }: { state: PhotoManagerState }) {
  if (!draft) return null;
  const { choices, base } = draft;
  return (
    <>
      <p>این تغییرها در فروشگاه برای همه نمایش داده می‌شوند.</p>
      {photoRoles
        .filter((role) => !choices[role].same(base.roles[role]))
        .map((role) => {
          const { default: first, order } = choices[role];
          // Places count from 1: a default found at index 2 of the role's order is called photo 3.
          // The 0 for no default isn't shown, as the text then speaks of the automatic choice.
          const place = first === undefined ? 0 : draft.ordered(role).indexOf(first) + 1;
          return (
            <section key={role}>
              <h4 className={styles.role}>{roleNames[role]}</h4>
              <p>{first === undefined ? 'انتخاب خودکار پیش‌فرض' : `پیش‌فرض • تصویر ${place}`}</p>
              {!sameItems(order, base.roles[role].order) && <p>ترتیب تصاویر تغییر می‌کند.</p>}
            </section>
          );
        })}
    </>
  );
}
