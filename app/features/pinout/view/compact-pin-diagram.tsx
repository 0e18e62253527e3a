/*
 * Draws the pins as buttons in a CSS grid, and the places without a pin as plain images. The
 * section gives the grid for a rotation, and from it come the column widths and the order of the
 * children. A key press bubbles up to the grid, which focuses the next button; that button's focus
 * reports back as the pin reached and so moves the one tab stop. The selected pin is held by the
 * parent and only passed down.
 */
import { type CSSProperties, type KeyboardEvent, memo, useMemo, useState } from 'react';
import { ShrunkLine } from '../../../design/text/shrunk.tsx';
import type { BoardPin, PinoutSection } from '../../../domain/pinout-section.ts';
import { classNames } from '../../../toolkit/class-names.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { besidePin } from '../beside-pin.ts';
import { pinColors } from '../pin-colors.ts';
import { pinColumns } from '../pin-columns.ts';
import { distinctPosition, pinIcon, pinoutWords, singleLineLabel, spokenPin } from '../pin-texts.ts';
import styles from './compact-pin-diagram.module.css';

export interface CompactPinDiagramProps {
  readonly section: PinoutSection;
  readonly onSelect: (pin: BoardPin) => void;
  /** In degrees, clockwise; the section's own when none is given. */
  readonly rotation?: number;
  /**
   * Compared by identity, so it must be the very object that the grid holds.
   */
  readonly selected?: BoardPin | undefined;
}

/**
 * The pins of one section as they lie on the board, which is the same in every language. For the keyboard they are one
 * stop, from which arrows go on.
 */
export function CompactPinDiagram({
  section,
  onSelect,
  rotation = section.rotation,
  selected,
}: CompactPinDiagramProps) {
  // How much the device enlarges a text of 13; pinColumns multiplies its widths per character by
  // it.
  const textScale = useScaledText(13) / 13;
  const grid = useMemo(() => section.gridAt(rotation), [section, rotation]);
  const columns = useMemo(() => pinColumns(grid, textScale), [grid, textScale]);
  const [reached, setReached] = useState<BoardPin>();
  const pins = grid.flat();
  // Until a pin has had the focus, Tab comes to the first place that holds one.
  const stop = reached ?? pins.find(({ state }) => state !== 'missing');
  const goOn = (event: KeyboardEvent<HTMLElement>) => {
    // The children must stay one element per place, row by row and with the empty places included,
    // since besidePin reckons in these indexes.
    const places = [...event.currentTarget.children] as HTMLElement[];
    const next = besidePin(grid, places.indexOf(event.target as HTMLElement), event.key);
    // Other keys, and arrows that lead off the grid, keep their default, so Tab and Enter go on
    // working.
    if (next === undefined) return;
    // Else the arrow could scroll the page as well.
    event.preventDefault();
    places[next]?.focus();
  };
  return (
    <div dir="ltr" className={styles.diagram}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons have the focus */}
      <div
        className={styles.grid}
        style={{ gridTemplateColumns: columns.map(({ width }) => `${width}px`).join(' ') }}
        data-arrows
        onKeyDown={goOn}
      >
        {grid.flatMap((row) =>
          row.map((pin, column) => (
            <PinChip
              key={`${pin.row} ${pin.column}`}
              pin={pin}
              gutter={columns[column]?.gutter ?? 0}
              isSelected={pin === selected}
              isStop={pin === stop}
              onReach={setReached}
              onSelect={onSelect}
            />
          )),
        )}
      </div>
    </div>
  );
}

interface PinChipProps {
  readonly pin: BoardPin;
  readonly gutter: number;
  readonly isSelected: boolean;
  /** The keyboard comes to the diagram here. */
  readonly isStop: boolean;
  readonly onReach: (pin: BoardPin) => void;
  readonly onSelect: (pin: BoardPin) => void;
}

const PinChip = memo(function PinChip(props: PinChipProps) {
  const { pin, gutter, isSelected, isStop, onReach, onSelect } = props;
  // Not a button, so it takes neither focus nor selection; still it fills its cell, so that the
  // pins after it keep their columns.
  if (pin.state === 'missing') {
    return (
      <span role="img" aria-label={pinoutWords('missing')} className={styles.missing}>
        {singleLineLabel(pin)}
      </span>
    );
  }
  const colors = pinColors(pin);
  const icon = pinIcon(pin);
  // Without a proper colour the two pin variables are left unset and the neutral class applies.
  // The cast is needed because CSSProperties does not know custom properties.
  const style = {
    '--gutter': `${gutter}px`,
    ...(colors && { '--pin': colors.background, '--pin-label': colors.label }),
  } as CSSProperties;
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      aria-label={spokenPin(pin)}
      className={classNames(styles.pin, !colors && styles.neutral)}
      style={style}
      tabIndex={isStop ? 0 : -1}
      onFocus={() => onReach(pin)}
      onClick={() => onSelect(pin)}
    >
      {gutter > 0 && (
        <span className={styles.position}>
          <PinText text={distinctPosition(pin)} />
        </span>
      )}
      <span className={styles.label}>
        {icon && <Icon name={icon} size={14} />}
        <PinText text={singleLineLabel(pin)} />
      </span>
    </button>
  );
});

/** The columns are wide enough for every text in the code font; one in other letters may have to shrink. */
function PinText({ text }: { text: string }) {
  return /^[\x20-\x7e]*$/.test(text) ? text : <ShrunkLine>{text}</ShrunkLine>;
}
