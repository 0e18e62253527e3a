import type { ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import { Checkbox } from './checkbox.tsx';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';
import styles from './list-tile.module.css';
import { Radio } from './radio.tsx';
import { Switch, type ToggleProps } from './switch.tsx';

interface TileContent {
  readonly title: ReactNode;
  readonly subtitle?: ReactNode;
  readonly leading?: IconName | ReactNode;
  readonly trailing?: ReactNode;
}

export interface ListTileProps extends TileContent {
  /** Without it the row only tells something. */
  readonly onPress?: () => void;
  readonly disabled?: boolean;
  /** The place where one is, as in a menu of pages. */
  readonly selected?: boolean;
}

/** A row of a list. One that leads to another page ends in `<Icon name="chevron_right" />`. */
export function ListTile({ onPress, disabled, selected, ...content }: ListTileProps) {
  const className = classNames(
    styles['tile'],
    Boolean(content.subtitle) && styles['twoLines'],
    selected && styles['selected'],
  );
  if (!onPress) return <div className={className}>{contentOf(content)}</div>;
  return (
    <button
      type="button"
      className={className}
      disabled={disabled}
      aria-current={selected ? 'page' : undefined}
      onClick={onPress}
    >
      {contentOf(content)}
    </button>
  );
}

type ToggleTileProps = Omit<TileContent, 'trailing'> & Omit<ToggleProps, 'label'>;

/** A row that can be switched on and off, wherever it is touched. */
export function SwitchTile({ checked, onChange, disabled, ...content }: ToggleTileProps) {
  return labelled({
    ...content,
    trailing: <Switch checked={checked} onChange={onChange} disabled={disabled} />,
  });
}

/** A row with a box to tick at its start. */
export function CheckboxTile({
  checked,
  onChange,
  disabled,
  invalid,
  ...content
}: Omit<ToggleTileProps, 'leading'> & { readonly invalid?: boolean }) {
  return labelled({
    ...content,
    leading: <Checkbox checked={checked} onChange={onChange} disabled={disabled} invalid={invalid} />,
  });
}

/** One of the choices of a `RadioGroup`. */
export function RadioTile({
  value,
  disabled,
  ...content
}: Omit<TileContent, 'leading'> & { readonly value: unknown; readonly disabled?: boolean }) {
  return labelled({ ...content, leading: <Radio value={value} disabled={disabled} /> });
}

function labelled(content: TileContent) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is part of the content
    <label className={classNames(styles['tile'], Boolean(content.subtitle) && styles['twoLines'])}>
      {contentOf(content)}
    </label>
  );
}

function contentOf({ title, subtitle, leading, trailing }: TileContent) {
  return (
    <>
      {leading && (
        <span className={styles['leading']}>
          {typeof leading === 'string' ? <Icon name={leading as IconName} /> : leading}
        </span>
      )}
      <span className={styles['texts']}>
        <span className={styles['title']}>{title}</span>
        {subtitle && <span className={styles['subtitle']}>{subtitle}</span>}
      </span>
      {trailing && <span className={styles['trailing']}>{trailing}</span>}
    </>
  );
}
