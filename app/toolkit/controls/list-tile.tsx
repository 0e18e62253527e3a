import { type ReactElement, type ReactNode, useId } from 'react';
import { classNames } from '../class-names.ts';
import { decisiveControl } from '../taps/decisive.ts';
import { Checkbox, type CheckboxProps } from './checkbox.tsx';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';
import styles from './list-tile.module.css';
import { Radio, type RadioProps } from './radio.tsx';
import { type ControlName, Switch, type ToggleProps } from './switch.tsx';

interface TileContent {
  readonly title: ReactNode;
  readonly subtitle?: ReactNode;
  readonly leading?: IconName | ReactElement | undefined;
  readonly trailing?: ReactNode;
}

export interface ListTileProps extends TileContent {
  /** Without it the row only tells something. */
  readonly onPress?: () => void;
  readonly disabled?: boolean;
  /** Can be pressed only once it can have been read, as a decisive button. */
  readonly decisive?: boolean;
  /** The one that holds now; "page" in a menu of pages. */
  readonly selected?: boolean | 'page';
}

/** Row of a list. One that leads to another page ends in `<Icon name="chevron_right" />`. */
export function ListTile({ onPress, disabled, decisive, selected, ...content }: ListTileProps) {
  const className = classNames(
    styles.tile,
    Boolean(content.subtitle) && styles.twoLines,
    selected && styles.selected,
  );
  if (!onPress) return <div className={className}>{contentOf(content)}</div>;
  return (
    <button
      type="button"
      className={className}
      disabled={disabled}
      aria-current={selected || undefined}
      onClick={onPress}
      {...(decisive && decisiveControl)}
    >
      {contentOf(content)}
    </button>
  );
}

type TileTexts = Pick<TileContent, 'title' | 'subtitle'>;

/** A row that can be switched on and off, wherever it is touched. */
export function SwitchTile({
  title,
  subtitle,
  leading,
  ...toggle
}: TileTexts & Pick<TileContent, 'leading'> & ToggleProps) {
  return (
    <ControlTile
      title={title}
      subtitle={subtitle}
      leading={leading}
      trailing={(name) => <Switch {...name} {...toggle} />}
    />
  );
}

/** A row with a box to tick at its start. */
export function CheckboxTile({ title, subtitle, ...checkbox }: TileTexts & CheckboxProps) {
  return (
    <ControlTile title={title} subtitle={subtitle} leading={(name) => <Checkbox {...name} {...checkbox} />} />
  );
}

/** One of the choices of a `RadioGroup`. */
export function RadioTile({
  title,
  subtitle,
  trailing,
  ...radio
}: TileTexts & Pick<TileContent, 'trailing'> & RadioProps) {
  return (
    <ControlTile
      title={title}
      subtitle={subtitle}
      trailing={trailing}
      leading={(name) => <Radio {...name} {...radio} />}
    />
  );
}

type NamedControl = (name: ControlName) => ReactElement;

/** A row that belongs to the control inside: its title is the control's name, the rest explains it. */
function ControlTile({
  title,
  subtitle,
  leading,
  trailing,
}: TileTexts & {
  readonly leading?: TileContent['leading'] | NamedControl;
  readonly trailing?: ReactNode | NamedControl;
}) {
  const id = useId();
  const name = {
    'aria-labelledby': `${id}-title`,
    'aria-describedby': subtitle ? `${id}-subtitle` : undefined,
  };
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is part of the content
    <label className={classNames(styles.tile, Boolean(subtitle) && styles.twoLines)}>
      {contentOf(
        {
          title,
          subtitle,
          leading: typeof leading === 'function' ? leading(name) : leading,
          trailing: typeof trailing === 'function' ? trailing(name) : trailing,
        },
        id,
      )}
    </label>
  );
}

function contentOf({ title, subtitle, leading, trailing }: TileContent, id?: string) {
  return (
    <>
      {leading && (
        <span className={styles.leading}>
          {typeof leading === 'string' ? <Icon name={leading} /> : leading}
        </span>
      )}
      <span className={styles.texts}>
        <span id={id && `${id}-title`} className={styles.title}>
          {title}
        </span>
        {subtitle && (
          <span id={id && `${id}-subtitle`} className={styles.subtitle}>
            {subtitle}
          </span>
        )}
      </span>
      {trailing && <span className={styles.trailing}>{trailing}</span>}
    </>
  );
}
