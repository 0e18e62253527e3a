/*
 * Draws a program under its label, with a button to copy it and one to share it. Both buttons
 * follow one `CodeExampleState`, which lives as long as the view, while `useColours` fetches the
 * highlighter by itself once the area has been seen. Until its runs are there, and when they never
 * come, the plain code stands in the same place. The outer component only sets the key: a change
 * of program or language makes state, area and runs start afresh.
 */
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvCodeFont } from '../../../design/text/code-font.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useSeen } from '../../../toolkit/use-seen.tsx';
import type { CodeRun } from '../code-highlighter.ts';
import { type CodeLanguage, codeLabel } from '../code-language.ts';
import styles from './code-example.module.css';
import { CodeExampleState } from './code-example-state.ts';
import './code-inks.css';

export interface CodeExampleProps {
  /** Shown, copied and shared to the letter. */
  readonly code: string;
  /** As the editor wrote it. */
  readonly language: string | undefined;
  readonly feedback: PlayFeedback;
}

/** Longer programs stay without colours, which would take too long. */
const longestColoured = 32_000;

/** A sample program to be read, copied and shared. */
export const ZvCodeExample = memo(function ZvCodeExample(props: CodeExampleProps) {
  // Another program is another view: what the shopper began with the former one ends without a word.
  return <CodeExample key={`${props.language}\n${props.code}`} {...props} />;
});

function CodeExample({ code, language: written, feedback }: CodeExampleProps) {
  const { language, label } = useMemo(() => codeLabel(written), [written]);
  const context = useViewContext();
  const area = useRef<HTMLElement>(null);
  // Made for the first draw and kept through the later ones, or a new draw would forget the
  // running task. Its `code` cannot grow stale, because another program brings another key and so
  // another view.
  const [state] = useState(() => {
    // The area is looked up on the press and not here, where nothing has been drawn yet.
    const selectCode = () => {
      area.current?.focus();
      if (area.current) getSelection()?.selectAllChildren(area.current);
    };
    return new CodeExampleState({ code, context, feedback, selectCode });
  });
  const { copying, sharing } = useListenable(state);
  const runs = useColours(useSeen(area), code, language);
  useEffect(() => ZvCodeFont.registerLicense(), []);
  return (
    <div className={styles.card}>
      <div className={styles.header}>
        {label === undefined ? (
          <span className={styles.label}>نمونه کد</span>
        ) : (
          <bdi dir="ltr" className={styles.label} data-code>
            {label}
          </bdi>
        )}
        <div className={styles.actions}>
          <Action
            name="code-copy"
            icon="content_copy"
            label="کپی همه"
            busyLabel={copying ? 'در حال کپی کد' : undefined}
            busy={copying || sharing}
            onPress={state.copy}
          />
          <Action
            name="code-share"
            icon="share"
            label="اشتراک کد"
            busyLabel={sharing ? 'در حال آماده‌سازی اشتراک کد' : undefined}
            busy={copying || sharing}
            onPress={state.share}
          />
        </div>
      </div>
      <section
        ref={area}
        aria-label={label === undefined ? 'نمونه کد' : `کد ${label}`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled with the keyboard too
        tabIndex={0}
        dir="ltr"
        className={styles.area}
      >
        <pre className={styles.code}>
          <code>{runs ? runs.map(drawRun) : code}</code>
        </pre>
      </section>
    </div>
  );
}

/**
 * A run without ink stays a bare string. The place is enough for a key, since the runs are
 * replaced as a whole and do not move among themselves.
 */
function drawRun({ text, ink }: CodeRun, place: number) {
  return ink ? (
    <span key={place} data-ink={ink}>
      {text}
    </span>
  ) : (
    text
  );
}

/** The program in its inks, once it is seen and the highlighter is there; it is read without them just as well. */
function useColours(
  isSeen: boolean,
  code: string,
  language: CodeLanguage | undefined,
): readonly CodeRun[] | undefined {
  const [runs, setRuns] = useState<readonly CodeRun[]>();
  useEffect(() => {
    // In these cases the highlighter is not even fetched. A program of exactly 32,000 UTF-16 units
    // is still coloured, one of 32,001 is not.
    if (!isSeen || language === undefined || code.length > longestColoured) return;
    // Every run of the effect has its own mark. The cleanup takes it back when an input changes or
    // the view goes, so that a late highlighter sets no runs for a program that is no longer
    // wanted.
    let isWanted = true;
    // Fetched only here: the import at the top of the file takes just a type, which leaves nothing
    // to load.
    import('../code-highlighter.ts')
      .then(({ highlightCode }) => {
        // When `highlightCode` throws, it ends in the same `catch` as a failed load, and the plain
        // code stays.
        if (isWanted) setRuns(highlightCode(code, language));
      })
      .catch(() => undefined); // without colours then
    return () => {
      isWanted = false;
    };
  }, [isSeen, code, language]);
  return runs;
}

/**
 * A button whose icon gives way to a spinner during its own task. Both buttons get `busy` during
 * either task, but only the one at work gets a `busyLabel`: while the program is shared, the copy
 * button is held back and keeps its icon.
 */
function Action({
  name,
  icon,
  label,
  busyLabel,
  busy,
  onPress,
}: {
  name: string;
  icon: IconName;
  label: string;
  /** What is going on, while it is. */
  busyLabel: string | undefined;
  busy: boolean;
  onPress: () => Promise<void>;
}) {
  return (
    <Button
      variant="text"
      data-key={name}
      className={styles.action}
      icon={
        <span className={styles.glyph}>
          {busyLabel === undefined ? (
            <Icon name={icon} size={18} />
          ) : (
            <ZvSpinner size={18} label={busyLabel} />
          )}
        </span>
      }
      busy={busy}
      onClick={() => void onPress()}
    >
      {label}
    </Button>
  );
}
