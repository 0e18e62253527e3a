import { type KeyboardEvent, useEffect, useRef } from 'react';
import styles from './tabs.module.css';

export interface Tab<T> {
  readonly value: T;
  readonly label: string;
}

/** Chooses between parts of a page. What a tab shows is a `role="tabpanel"` with the tab's name. */
export function Tabs<T>({
  label,
  tabs,
  value,
  onChange,
}: {
  /** For screen readers. */
  label: string;
  tabs: readonly Tab<T>[];
  value: T;
  onChange: (value: T) => void;
}) {
  const strip = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen tab comes into sight whenever it changes
  useEffect(() => showSelected(strip.current), [value]);
  return (
    <div ref={strip} role="tablist" aria-label={label} className={styles.tabs} onKeyDown={moveFocus}>
      {tabs.map((tab) => (
        <button
          key={tab.label}
          type="button"
          role="tab"
          aria-selected={tab.value === value}
          tabIndex={tab.value === value ? 0 : -1}
          className={styles.tab}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}

/** Puts the chosen tab in the middle of a strip that is longer than the screen. */
function showSelected(strip: HTMLElement | null): void {
  const tab = strip?.querySelector('[aria-selected=true]')?.getBoundingClientRect();
  if (!strip || !tab) return;
  const room = strip.getBoundingClientRect();
  strip.scrollLeft += tab.x + tab.width / 2 - (room.x + room.width / 2);
}

/** Arrows choose the neighbour in the direction in which they point. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.children] as HTMLElement[];
  const at = tabs.indexOf(document.activeElement as HTMLElement);
  const forward = getComputedStyle(event.currentTarget).direction === 'rtl' ? -1 : 1;
  const next = {
    ArrowLeft: at - forward,
    ArrowRight: at + forward,
    Home: 0,
    End: tabs.length - 1,
  }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  const tab = tabs.at(next % tabs.length);
  tab?.focus();
  tab?.click();
}
