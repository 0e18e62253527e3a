/*
 * Shows one section as a diagram that can be turned or as a table, and under the diagram the
 * details of the selected pin. Rotation, view and selection are state of this component; the first
 * two start from the memory and are written back on each change, while the selection is lost on
 * unmounting. Since this state lives here and not in the diagram, rotation and selection outlast a
 * look at the table.
 */
import { useRef, useState } from 'react';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import type { BoardPin, PinoutSection } from '../../../domain/pinout-section.ts';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { inLanguage, pinoutLanguage, pinoutWords } from '../pin-texts.ts';
import type { PinoutMemory } from '../pinout-memory.ts';
import { CompactPinDiagram } from './compact-pin-diagram.tsx';
import { PinFacts, PinHeading } from './pin-facts.tsx';
import styles from './pinout-section-card.module.css';
import { PinoutTable } from './pinout-table.tsx';

/** One grid of pins, to be turned as the board lies on the table, or read as a list. */
export function PinoutSectionCard({ section, memory }: { section: PinoutSection; memory: PinoutMemory }) {
  // The function form reads the preferences at mounting only, not on each render.
  const [rotation, setRotation] = useState(() => memory.rotationOf(section));
  const [isTable, setTable] = useState(() => memory.isTable(section));
  const [selected, setSelected] = useState<BoardPin>();
  const detail = useRef<HTMLDivElement>(null);
  const isStill = useDeviceSettings((settings) => settings.reducedMotion);
  const language = pinoutLanguage();
  const purpose = inLanguage(section.function, language);

  const rotate = () => {
    // Goes 0, 90, 180, 270 and back to 0, which are the values that the memory accepts.
    const next = (rotation + 90) % 360;
    setRotation(next);
    memory.setRotation(section, next);
  };
  const switchView = () => {
    setTable(!isTable);
    memory.setTable(section, !isTable);
  };
  const select = (pin: BoardPin) => {
    // Touching the selected pin again closes its details.
    setSelected(pin === selected ? undefined : pin);
    // The details are rendered only after the state has changed, so scrolling waits for a frame;
    // once they are closed the ref is empty and nothing scrolls. With 'nearest' the page stays put
    // if they are in view already.
    afterFrame(() => {
      detail.current?.scrollIntoView({ block: 'nearest', behavior: isStill ? 'instant' : 'smooth' });
    });
  };

  return (
    <section className={styles.card}>
      <header className={styles.header}>
        <h3 className={styles.name}>
          <ZvProductName text={inLanguage(section.name, language)} />
        </h3>
        {!isTable && section.rows * section.columns > 1 && (
          <IconButton icon="rotate_right" label={pinoutWords('rotate')} data-repeats onClick={rotate} />
        )}
        <IconButton
          icon={isTable ? 'grid_on' : 'table_rows'}
          label={pinoutWords(isTable ? 'diagram' : 'table')}
          data-repeats
          onClick={switchView}
        />
      </header>
      {purpose !== '' && <ZvProductName text={purpose} className={styles.purpose} />}
      {isTable ? (
        <PinoutTable pins={section.pins} />
      ) : (
        <>
          <CompactPinDiagram section={section} onSelect={select} rotation={rotation} selected={selected} />
          <div aria-live="polite">
            {selected && (
              <div ref={detail} className={styles.detail}>
                <PinHeading pin={selected} />
                <PinFacts pin={selected} />
              </div>
            )}
          </div>
        </>
      )}
    </section>
  );
}
