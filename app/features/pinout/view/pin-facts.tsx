/*
 * Renders the name of a pin and its details, both for the pin selected in a diagram and for the
 * rows of the table. Texts are picked in the language of the page with the other one as fallback,
 * and those that come out empty are not rendered. Nothing here holds state.
 */
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ShrunkLine } from '../../../design/text/shrunk.tsx';
import type { BoardPin } from '../../../domain/pinout-section.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import {
  distinctPosition,
  inLanguage,
  type PinSeverity,
  pinIcon,
  pinoutLanguage,
  pinoutWords,
  severityOf,
  singleLineLabel,
} from '../pin-texts.ts';
import styles from './pin-facts.module.css';

/** Names a pin as the diagram does. */
export function PinHeading({ pin }: { pin: BoardPin }) {
  const position = distinctPosition(pin);
  const icon = pinIcon(pin);
  return (
    <div dir="ltr" className={styles.heading}>
      <ShrunkLine className={styles.name}>
        {position !== '' && <span className={styles.position}>{position}</span>}
        {icon && <Icon name={icon} size={16} />}
        <span>{singleLineLabel(pin)}</span>
      </ShrunkLine>
    </div>
  );
}

/**
 * A Record over PinSeverity, so a new severity does not compile until it has an icon.
 */
const severityIcons: Readonly<Record<PinSeverity, IconName>> = {
  warning: 'warning',
  danger: 'error',
  success: 'check_circle',
  info: 'info',
};

/** All that is known of a pin. */
export function PinFacts({ pin }: { pin: BoardPin }) {
  const language = pinoutLanguage();
  const { state, value, aliases } = pin;
  // A place that is no ordinary pin explains itself: without a description, 'nc' reads 'Not
  // connected' on an English page. The state serves as the name of the word, so one added to the
  // pins needs an entry among the words too.
  const description = inLanguage(pin.description, language) || (state === 'pin' ? '' : pinoutWords(state));
  // A function without text in either language is dropped, or it would render an empty entry.
  const functions = pin.functions.map((text) => inLanguage(text, language)).filter((text) => text !== '');
  const note = inLanguage(pin.note, language);
  // Shown only together with a note; any value that is not known has become 'info' by now.
  const severity = severityOf(pin);
  return (
    <div className={styles.facts}>
      {value !== '' && (
        <bdi dir="ltr" className={styles.value}>
          {value}
        </bdi>
      )}
      {aliases.length > 0 && <ZvProductName text={`${pinoutWords('aliases')} · ${aliases.join(' / ')}`} />}
      {description !== '' && <ZvProductName text={description} />}
      {functions.map((text, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two functions may bear the same name
        <ZvProductName key={place} text={text} />
      ))}
      {note !== '' && (
        <div className={styles.note}>
          <span
            role="img"
            aria-label={pinoutWords(severity)}
            className={styles.severity}
            data-severity={severity}
          >
            <Icon name={severityIcons[severity]} size={18} />
          </span>
          <ZvProductName text={note} />
        </div>
      )}
    </div>
  );
}
