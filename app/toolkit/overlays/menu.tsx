import type { ReactNode } from 'react';
import type { PageStackController } from '../pages/page-stack.ts';
import type { StackRoute } from '../pages/stack-route.ts';
import styles from './menu.module.css';
import { moveThroughEntries } from './move-through-entries.ts';
import { type PopupAnchor, PopupFrame } from './popup.tsx';

export interface MenuItem<T> {
  readonly value: T;
  readonly label: string;
  /** Before the label, 18 points large. */
  readonly icon?: ReactNode;
  /** In place of icon and label, for richer entries; the label remains for screen readers and typing. */
  readonly content?: ReactNode;
  readonly disabled?: boolean;
}

export interface MenuOptions<T> {
  readonly name?: string;
  readonly anchor: PopupAnchor;
  readonly items: readonly MenuItem<T>[];
  /** The name for screen readers. */
  readonly label?: string;
}

/** Opens a menu and gives the chosen value; nothing when the shopper chose none. */
export function showMenu<T>(stack: PageStackController, options: MenuOptions<T>): Promise<T | undefined> {
  return stack.push({
    kind: 'menu',
    name: options.name,
    view: (route: StackRoute<T>) => <Items route={route} options={options} role="menu" />,
  });
}

/** The same for a drop-down: as wide as its field at least, with the present value marked and in sight. */
export function showChoices<T>(
  stack: PageStackController,
  options: MenuOptions<T> & { readonly selected: T | undefined },
): Promise<T | undefined> {
  return stack.push({
    kind: 'menu',
    name: options.name,
    view: (route: StackRoute<T>) => (
      <Items route={route} options={options} role="listbox" selected={options.selected} />
    ),
  });
}

function Items<T>({
  route,
  options: { anchor, items, label },
  role,
  selected,
}: {
  route: StackRoute<T>;
  options: MenuOptions<T>;
  role: 'menu' | 'listbox';
  selected?: T | undefined;
}) {
  const isChoice = role === 'listbox';
  const marked = items.findIndex((item) => isChoice && item.value === selected);
  const first = marked >= 0 ? marked : items.findIndex((item) => !item.disabled);
  return (
    <PopupFrame route={route} anchor={anchor} isDialog={false} asWideAsAnchor={isChoice}>
      <div className={styles.items} {...{ role, 'aria-label': label }}>
        {items.map((item, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their places
            key={index}
            type="button"
            {...(isChoice ? { role: 'option', 'aria-selected': index === marked } : { role: 'menuitem' })}
            aria-label={item.content ? item.label : undefined}
            className={styles.item}
            disabled={item.disabled}
            data-autofocus={index === first || undefined}
            tabIndex={-1}
            onClick={() => route.close(item.value)}
            onKeyDown={moveThroughEntries}
          >
            {item.content ?? (
              <>
                {item.icon ? <span className={styles.icon}>{item.icon}</span> : null}
                <span>{item.label}</span>
              </>
            )}
          </button>
        ))}
      </div>
    </PopupFrame>
  );
}
