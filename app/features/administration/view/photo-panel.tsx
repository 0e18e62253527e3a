/*
 * Shows the photos of one role as rows that can be chosen, moved or, when no longer available,
 * removed. Edits to the draft go through state.change, which PhotoManager listens to, and so come
 * back as new rows. Arrow buttons and dragging both end in movePhoto, which changes the order and
 * announces it. PhotoRow draws a photo that can still be used, and Thumbnail puts off its image
 * until the row is seen.
 */
import { useEffect, useMemo, useRef } from 'react';
import { ZvImage } from '../../../design/photos/image.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { say } from '../../../toolkit/say.ts';
import { useSeen } from '../../../toolkit/use-seen.tsx';
import type { AdminPhoto, PhotoRole } from '../photo-candidate.ts';
import type { PhotoDraft } from '../photo-draft.ts';
import type { PhotoManagerState } from './photo-manager-state.ts';
import { backgroundNames } from './photo-manager-words.ts';
import styles from './photo-panel.module.css';
import { PhotoRowDrag } from './photo-row-drag.ts';

/** The photos of one role: which is the default, and how they follow each other. */
export function PhotoPanel({ state, role }: { state: PhotoManagerState; role: PhotoRole }) {
  const { draft, editing } = state;
  // One drag serves the whole list and is kept between drawings, as a new one in the middle of a
  // gesture would know nothing of it. The effect below hands React cancel as its cleanup while
  // editing is true, so it runs when editing ends, when state or role brings a new drag, and when
  // the panel goes away.
  const drag = useMemo(() => new PhotoRowDrag((from, to) => movePhoto(state, role, from, to)), [state, role]);
  // What can't be edited any more, can't be dropped either.
  useEffect(() => (editing ? () => drag.cancel() : undefined), [drag, editing]);
  // Stays below the hooks, which have to run in the same order whether or not there is a draft.
  if (!draft) return null;
  // The ids may include photos that can't be used any more. These keep their place and are
  // counted: if the second of three is missing, the third is still called 3. The id is the key, so
  // a moved row keeps its element.
  const rows = draft.ordered(role);
  return (
    <div className={styles.panel}>
      <Button
        variant="tonal"
        icon="star_shine"
        className={styles.automatic}
        disabled={!editing}
        onClick={() => state.change(() => draft.choose(role, undefined))}
      >
        {draft.base.unified ? 'انتخاب خودکار هر دو پیش‌فرض' : 'انتخاب خودکار'}
      </Button>
      {rows.length === 0 ? (
        <p className={styles.none}>
          {draft.base.unavailable
            ? 'دریافت تصاویر این کالا اکنون ممکن نیست.'
            : 'تصویر قابل انتخابی برای این کاربرد موجود نیست.'}
        </p>
      ) : (
        <ul className={styles.rows}>
          {rows.map((id, at) => {
            // A photo is missing in two cases: it isn't eligible for this role, or the base has no
            // photo with this id. Both give the card whose one action is to remove the choice.
            const photo = draft.eligible(role, id) ? draft.base.photos.get(id) : undefined;
            return (
              <li key={id}>
                {photo ? (
                  <PhotoRow
                    state={state}
                    role={role}
                    draft={draft}
                    photo={photo}
                    at={at}
                    count={rows.length}
                    drag={drag}
                  />
                ) : (
                  <Card className={styles.missing}>
                    <span>تصویر دیگر در دسترس نیست</span>
                    <IconButton
                      icon="delete"
                      label="حذف انتخاب ناموجود"
                      disabled={!editing}
                      onClick={() => state.change(() => draft.removeMissing(role, id))}
                    />
                  </Card>
                )}
              </li>
            );
          })}
        </ul>
      )}
    </div>
  );
}

/** All photos are numbered anew: which one has gone where is told in the numbers from before. */
function movePhoto(state: PhotoManagerState, role: PhotoRole, from: number, to: number): void {
  // The draft is looked up at the moment of the move, not when the drag was made, so a drop works
  // on the draft the state then holds.
  state.change(() => state.draft?.move(role, from, to));
  // Places count from 0 in the code and from 1 in speech: from 0 to 1 is told as 1 and 2.
  say(`تصویر ${from + 1} به جای ${to + 1} رفت.`);
}

interface PhotoRowProps {
  readonly state: PhotoManagerState;
  readonly role: PhotoRole;
  readonly draft: PhotoDraft;
  readonly photo: AdminPhoto;
  /**
   * Counts from 0 over all rows, missing ones included, and so does count; both are therefore
   * places that movePhoto understands.
   */
  readonly at: number;
  readonly count: number;
  readonly drag: PhotoRowDrag;
}

function PhotoRow({ state, role, draft, photo, at, count, drag }: PhotoRowProps) {
  const { editing, fresh } = state;
  const { id, background, source } = photo;
  const isDefault = draft.choices[role].default === id;
  // The site's present default comes from fresh when there is one, otherwise from what the draft
  // was based on. Its label is shown just where it differs from the draft: if the site has A and
  // the draft chooses B, A is marked as the present one and B as the default.
  const isDefaultNow = (fresh ?? draft.base).roles[role].default === id;
  const canChoose = draft.canChoose(role, id);
  // canChoose alone decides the wording, so a pause in editing locks the button without claiming
  // that the photo is unsuitable.
  const mayChoose = editing && canChoose;
  // Handed to the area around the photo and not to the button, which is why mayChoose is asked
  // there as well as in disabled.
  const choose = () => state.change(() => draft.choose(role, id));
  // The range isn't checked here. At place 0 the way up would be -1, and at the last place the way
  // down would be count; ended marks the arrows at just these two places.
  const move = (to: number) => movePhoto(state, role, at, to);
  // The arrows have the same label in every row; this name, as their description, tells which row
  // they belong to.
  const name = `تصویر ${at + 1}`;
  return (
    <Card className={classNames(styles.row, isDefault && styles.default)}>
      {/* A photo that failed has a button of its own. */}
      <div className={styles.photo} {...objectArea(() => mayChoose && choose())}>
        <Thumbnail url={photo.url} />
        <button
          type="button"
          {...objectButton}
          className={styles.choice}
          aria-pressed={isDefault}
          disabled={!mayChoose}
        >
          <span className={styles.texts}>
            <span className={styles.title}>{zvSentence(`${name} · ${backgroundNames[background]}`)}</span>
            {source === 'vault' && <span>پیش‌نمایش</span>}
            {isDefaultNow && !isDefault && <span>پیش‌فرض فعلی سایت</span>}
            <span>
              {isDefault
                ? 'تصویر پیش‌فرض'
                : canChoose
                  ? 'انتخاب به‌عنوان پیش‌فرض'
                  : 'برای هر دو کاربرد قابل انتخاب نیست'}
            </span>
          </span>
          <Icon name={isDefault ? 'star-fill' : 'star'} className={styles.star} />
        </button>
      </div>
      {count > 1 && (
        <div className={styles.place}>
          {editing && (
            <IconButton
              icon="drag_handle"
              label="برای جابه‌جایی بکشید"
              className={styles.handle}
              onPointerDown={(event) => drag.start(event.nativeEvent, event.currentTarget)}
            />
          )}
          <IconButton
            icon="arrow_upward"
            label="جابه‌جایی به قبل"
            aria-description={name}
            disabled={!editing}
            ended={at === 0}
            onClick={() => move(at - 1)}
          />
          <IconButton
            icon="arrow_downward"
            label="جابه‌جایی به بعد"
            aria-description={name}
            disabled={!editing}
            ended={at === count - 1}
            onClick={() => move(at + 1)}
          />
        </div>
      )}
    </Card>
  );
}

/** Asked for when it comes into view: a product may have hundreds. */
function Thumbnail({ url }: { url: string }) {
  // The span is drawn from the start, with or without the image, so there is an element whose
  // coming into view can be noticed.
  const box = useRef<HTMLSpanElement>(null);
  // Until this is true ZvImage isn't mounted, so it can't ask for the photo.
  const isSeen = useSeen(box);
  return (
    <span ref={box} className={styles.thumbnail}>
      {isSeen && <ZvImage url={url} width={64} height={64} fit="contain" protect compactFeedback />}
    </span>
  );
}
