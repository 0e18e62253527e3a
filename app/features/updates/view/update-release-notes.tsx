import { ZvRaisedSurface } from '../../../design/layout.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { type ReleaseNoteKind, type ReleaseNotes, releaseNoteKinds } from '../release-notes.ts';
import styles from './update-release-notes.module.css';

const sections: Readonly<Record<ReleaseNoteKind, { readonly mark: string; readonly title: string }>> = {
  feature: { mark: '✨', title: 'قابلیت‌های تازه' },
  improvement: { mark: '⚡', title: 'بهبودها' },
  fix: { mark: '🛠️', title: 'رفع اشکال' },
};

/** What is new in an offered release. */
export function ZvUpdateReleaseNotes({ notes }: { notes: ReleaseNotes }) {
  const numbered = notes.highlights.map((note, index) => ({ ...note, index }));
  return (
    <ZvRaisedSurface className={styles.notes} dir="rtl" data-key="update-release-notes">
      <div className={styles.head}>
        <span className={styles.tile} aria-hidden>
          <Icon name="star_shine" />
        </span>
        <h2 className={styles.title}>تازه‌های این نسخه</h2>
      </div>
      {releaseNoteKinds.map((kind) => {
        const notesOfKind = numbered.filter((note) => note.kind === kind);
        if (notesOfKind.length === 0) return null;
        return (
          <section key={kind}>
            <div className={styles.section}>
              <span aria-hidden>{sections[kind].mark}</span>
              <h3 className={styles.kind}>{sections[kind].title}</h3>
            </div>
            <ul className={styles.list}>
              {notesOfKind.map(({ index, text }) => (
                <li key={index} data-key={`update-release-note:${index}`}>
                  {text}
                </li>
              ))}
            </ul>
          </section>
        );
      })}
    </ZvRaisedSurface>
  );
}
