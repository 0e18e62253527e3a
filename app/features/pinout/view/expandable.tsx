/*
 * Shows a heading with a button and, below it, content that is made inert when closed rather than
 * unmounted, so its state is kept. What is open is decided by the component's own state; the
 * parent gives only the start and hears of each change through onChange.
 */
import { type ReactNode, useId, useState } from 'react';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './expandable.module.css';

/** A title that opens and closes what belongs to it, which stays alive meanwhile. */
export function Expandable({
  title,
  icon,
  initiallyOpen,
  onChange,
  dense = false,
  children,
}: {
  title: string;
  icon?: ReactNode;
  /**
   * Read at mounting only; a later change of it has no effect.
   */
  initiallyOpen: boolean;
  onChange: (open: boolean) => void;
  dense?: boolean;
  children: ReactNode;
}) {
  const [isOpen, setOpen] = useState(initiallyOpen);
  const id = useId();
  const toggle = () => {
    setOpen(!isOpen);
    onChange(!isOpen);
  };
  // A dense title, as groups within the card have, is no heading of the page.
  const Heading = dense ? 'div' : 'h2';
  return (
    <>
      <Heading className={styles.heading}>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={id}
          className={styles.title}
          data-dense={dense || undefined}
          data-repeats
          onClick={toggle}
        >
          {icon}
          <span className={styles.words}>{title}</span>
          <Icon name="keyboard_arrow_down" className={styles.arrow} />
        </button>
      </Heading>
      <div id={id} className={styles.room} data-open={isOpen || undefined} inert={!isOpen}>
        <div className={styles.content}>{children}</div>
      </div>
    </>
  );
}
