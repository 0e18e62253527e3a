import type { CSSProperties, ReactElement } from 'react';
import styles from './icon.module.css';
import type { IconName } from './icon-names.ts';
import { iconPaths } from './icon-paths.ts';
import sprite from './icons.svg?no-inline';

const directional =
  /^(outlined\/)?(arrow_(back|forward|left|right)|chevron_|keyboard_arrow_(left|right)|navigate_|first_page|last_page|undo|redo|reply|send|login|logout|backspace)/;

export interface IconProps {
  readonly name: IconName;
  /** In points; without it, the size that the surrounding control sets, else 24. */
  readonly size?: number;
  /** Whether it points the other way in right-to-left texts. Without it, arrows do. */
  readonly mirror?: boolean;
  readonly className?: string;
}

/** Each as it was first drawn: a list that is flung has hundreds of icons, and the same few over and over. */
const drawings = new Map<string, ReactElement>();

/** Decorative icon beside a text; screen readers pass over it. */
export function Icon({ name, size, mirror = directional.test(name), className = '' }: IconProps) {
  const look = `${name} ${size} ${mirror} ${className}`;
  const known = drawings.get(look);
  if (known) return known;
  const path = iconPaths[name];
  const drawing = (
    <svg
      aria-hidden="true"
      viewBox={path && '0 -960 960 960'}
      className={`${styles.icon} ${mirror ? styles.directional : ''} ${className}`}
      style={size === undefined ? undefined : ({ '--icon-size': `${size}px` } as CSSProperties)}
    >
      {path ? <path d={path} /> : <use href={`${sprite}#${name}`} />}
    </svg>
  );
  drawings.set(look, drawing);
  return drawing;
}
