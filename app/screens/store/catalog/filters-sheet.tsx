/*
 * Lets the shopper set sort, stock, features and prices on one draft, and hands over the finished
 * query on apply. The draft is made from the hub's query and bootstrap; each control writes to it,
 * and its notification redraws the sheet. Apply comes from the button or from a submit in a price
 * field. A refused price range keeps the sheet open with a message, while a good one closes it
 * before the query is passed on.
 */
import { useId, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { CatalogQuery } from '../../../domain/catalog-query.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { ModalTitle } from '../../../toolkit/overlays/modal-frame.tsx';
import { say } from '../../../toolkit/say.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { FilterDraft } from './filter-draft.ts';
import styles from './filters-sheet.module.css';

/** Sort, stock, features and prices of the listing, changed together. */
export function FiltersSheet({
  onApply,
  onClose,
}: {
  onApply: (query: CatalogQuery) => void;
  onClose: () => void;
}) {
  const hub = useAppState();
  // The initialiser runs once per mount, so a hub query that changes meanwhile does not reset the
  // choices. A draft made directly in the body would be a new one on each render and forget them.
  const [draft] = useState(() => new FilterDraft(hub.query, hub.bootstrap));
  const { query, error, minPrice, maxPrice } = useListenable(draft);
  // Prefix of the ids that tie the captions and the error to their groups; it is unique to this
  // instance, so ids don't clash on the page.
  const id = useId();
  const apply = () => {
    const chosen = draft.finish();
    if (!chosen) {
      // Read from the draft and not from `error` above, which was taken at render, before this
      // call of `finish` set the message.
      say(draft.error ?? '');
      return;
    }
    onClose();
    onApply(chosen);
  };
  // A function that returns an element, not a component: a component declared in here would be a
  // new type on each render, and React would mount the field anew and lose the focus while typing.
  // Both fields turn invalid together, because the error belongs to the range.
  const price = (label: string, value: string, onChange: (text: string) => void) => (
    <TextField
      label={label}
      value={value}
      onChange={onChange}
      dir="ltr"
      // Under its name, on the right.
      style={{ textAlign: 'end' }}
      inputMode="numeric"
      invalid={error !== undefined}
      onSubmit={apply}
    />
  );
  return (
    <div className={styles.sheet}>
      <ModalTitle className={styles.title}>فیلتر و مرتب‌سازی</ModalTitle>
      <div className={styles.stock}>
        <SwitchTile
          title="فقط کالاهای موجود"
          checked={query.inStock}
          onChange={(inStock) => draft.choose({ inStock })}
        />
      </div>
      <h3 id={`${id}-sort`} className={styles.caption}>
        مرتب‌سازی
      </h3>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of buttons, not of fields */}
      <div className={styles.chips} role="group" aria-labelledby={`${id}-sort`}>
        {draft.sortOptions.map(({ label, selected, orderBy, order }) => (
          <Chip
            key={`${orderBy} ${order}`}
            selected={selected}
            onPress={() => draft.choose({ orderBy, order })}
          >
            {label}
          </Chip>
        ))}
      </div>
      <h3 id={`${id}-features`} className={styles.caption}>
        ویژگی‌های کالا
      </h3>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of buttons, not of fields */}
      <div className={styles.chips} role="group" aria-labelledby={`${id}-features`}>
        {draft.features.map((feature) => (
          <Chip
            key={feature.name}
            selected={query.filters.features.has(feature)}
            onPress={() => draft.toggle(feature)}
          >
            {feature.label}
          </Chip>
        ))}
      </div>
      {(draft.hasMinPrice || draft.hasMaxPrice) && (
        <>
          <h3 id={`${id}-prices`} className={styles.caption}>
            بازهٔ قیمت (تومان)
          </h3>
          {/* biome-ignore lint/a11y/useSemanticElements: its name stands above it, as those of the other groups */}
          <div
            className={styles.prices}
            role="group"
            aria-labelledby={`${id}-prices`}
            aria-describedby={error && `${id}-error`}
          >
            {draft.hasMinPrice &&
              price('از', minPrice, (text) => {
                // The assignment runs a setter that clears the error and notifies; the redraw then
                // brings the text back as the value of the field.
                draft.minPrice = text;
              })}
            {draft.hasMaxPrice &&
              price('تا', maxPrice, (text) => {
                // Not compared with the minimum while typing: on the way to 900, with a minimum of
                // 500, the field holds 9 and 90, which would both be refused.
                draft.maxPrice = text;
              })}
          </div>
          {error && (
            <p id={`${id}-error`} className={styles.error}>
              {error}
            </p>
          )}
          <p className={styles.note}>برای کالاهای چندمدلی، کافی است یک مدل موجود در این بازه باشد.</p>
        </>
      )}
      <Button wide className={styles.apply} onClick={apply}>
        نمایش محصولات
      </Button>
    </div>
  );
}
