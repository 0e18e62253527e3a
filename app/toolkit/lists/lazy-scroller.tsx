import {
  createContext,
  Fragment,
  memo,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useListenable } from '../use-listenable.tsx';
import styles from './lazy-scroller.module.css';
import { type ItemKey, LazySection } from './lazy-section.ts';
import { ListPosition } from './list-position.ts';
import { MeasuredHeights } from './measured-heights.ts';

export const Scroller = createContext<ListPosition | undefined>(undefined);

/** More items take about as long to come. A flung list has moved on by then, and would run into its end. */
const answerMs = 500;

export interface LazyScrollerProps {
  /** Read, watched and moved by whoever made it. Without one the list keeps its own. */
  readonly position?: ListPosition;
  /** Stays at the upper edge. */
  readonly header?: ReactNode;
  /** Any content; `LazyGrid` and `LazyList` anywhere in it build only what comes into view. */
  readonly children: ReactNode;
  /** Told at every movement that leaves less than `nearEnd` points below the view, or will when the list is flung. */
  readonly onNearEnd?: () => void;
  readonly nearEnd?: number;
  /** Names the view where nothing inside takes the focus: it takes it itself then, so that keys can scroll. */
  readonly label?: string;
  readonly className?: string;
}

/** A scrolling view with virtual lists: plain content, grids and lists below each other. */
export function LazyScroller({
  position,
  header,
  children,
  onNearEnd,
  nearEnd = 700,
  label,
  className,
}: LazyScrollerProps) {
  const [own] = useState(() => position ?? new ListPosition());
  const list = position ?? own;
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const pinned = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (scroller.current && content.current)
      return list.attachList(scroller.current, content.current, pinned.current);
  }, [list]);

  useEffect(() => {
    if (!onNearEnd) return;
    const check = () => {
      if (list.remaining < nearEnd + list.pace * answerMs) onNearEnd();
    };
    list.addListener(check);
    return () => list.removeListener(check);
  }, [list, onNearEnd, nearEnd]);

  return (
    <Scroller value={list}>
      {/* biome-ignore lint/a11y/useSemanticElements: with the focus on it, a mere box would read out all that it holds */}
      <div
        ref={scroller}
        role="group"
        className={className ? `${styles.scroller} ${className}` : styles.scroller}
        aria-label={label}
        tabIndex={label === undefined ? -1 : 0}
      >
        {header !== undefined && (
          <div ref={pinned} className={styles.header}>
            {header}
          </div>
        )}
        <div ref={content} className={list.fromEnd ? styles.fromEnd : undefined}>
          {children}
        </div>
      </div>
    </Scroller>
  );
}

interface ItemsProps<T> {
  readonly items: readonly T[];
  readonly keyOf: (item: T, index: number) => ItemKey;
  /** Draws one item; memoise what it gives, then only tiles that show something new are drawn again. */
  readonly tile: (item: T, index: number) => ReactNode;
  /** Between lines and between columns. */
  readonly gap?: number;
  readonly label?: string;
}

export interface LazyGridProps<T> extends ItemsProps<T> {
  readonly columns?: number;
  /** The height of every line, or a function (kept the same between redraws) for that of each item. */
  readonly height: number | ((item: T, index: number) => number);
}

/**
 * A virtual grid of items of known height, in lines of `columns`. Its tiles are recycled: one that leaves the view is
 * given the next item instead of being built anew, so state of its own must follow the item that it shows.
 */
export function LazyGrid<T>({ columns = 1, ...props }: LazyGridProps<T>) {
  return <Items {...props} columns={columns} measured={false} />;
}

export interface LazyListProps<T> extends ItemsProps<T> {
  /** What a row is taken for until it has been measured. */
  readonly estimate: number;
  /** A row that leaves the view is given the next item, as in a grid. Rows that take long to build need it. */
  readonly recycled?: boolean;
}

/**
 * A virtual list of rows as high as their content. Each keeps its own state while it is near the view, unless
 * `recycled`.
 */
export function LazyList<T>({ estimate, ...props }: LazyListProps<T>) {
  return <Items {...props} columns={1} height={estimate} measured />;
}

/** Is built with the list itself, before anything can be measured. */
const firstLine = { from: 0, to: 1 };

interface SectionProps<T> extends LazyGridProps<T> {
  readonly columns: number;
  readonly measured: boolean;
  readonly recycled?: boolean | undefined;
}

function Items<T>(props: SectionProps<T>) {
  const { items, keyOf, tile, gap = 0, label, columns, height, measured, recycled } = props;
  const list = useContext(Scroller);
  const element = useRef<HTMLDivElement>(null);
  const content = { items, keyOf, columns, gap, height, measured };
  const [section] = useState(() => {
    const created = new LazySection<T>();
    if (list?.beginsAtTop) {
      created.show(content);
      created.fill(firstLine, firstLine, 0);
    }
    return created;
  });
  const ids = useListenable(section, (shown) => shown.slots.map(({ id }) => id));
  const [heights] = useState(() =>
    measured ? new MeasuredHeights(section, (isReported) => list?.rowsMeasured(isReported)) : undefined,
  );

  useLayoutEffect(() => {
    if (element.current) return list?.addSection(section, element.current);
  }, [list, section]);

  useLayoutEffect(() => {
    if (section.show(content)) list?.itemsChanged(section);
  });

  // Told here, no node has to be drawn anew because the list has grown.
  useLayoutEffect(() => {
    for (const node of element.current?.children ?? []) node.ariaSetSize = String(items.length);
  }, [items.length]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: the nodes stand where their items do, not one after another
    <div ref={element} className={styles.section} role="list" aria-label={label}>
      {ids.map((id) => (
        <SlotView
          key={id}
          id={id}
          section={section}
          columns={columns}
          gap={gap}
          tile={tile}
          heights={heights}
          recycled={recycled}
        />
      ))}
    </div>
  );
}

interface SlotProps<T> {
  readonly id: number;
  readonly section: LazySection<T>;
  readonly columns: number;
  readonly gap: number;
  readonly tile: (item: T, index: number) => ReactNode;
  readonly heights: MeasuredHeights<T> | undefined;
  readonly recycled: boolean | undefined;
}

/** Hears by itself which item it shows, so that a flung list draws only the nodes that are handed on. */
const SlotView = memo(function SlotView<T>(props: SlotProps<T>) {
  const { id, section, columns, gap, tile, heights, recycled } = props;
  const slot = useListenable(section, (shown) => shown.slots.find((one) => one.id === id));
  const element = useRef<HTMLDivElement>(null);
  const key = slot?.key;
  useLayoutEffect(() => {
    if (element.current && key !== undefined) return heights?.observe(element.current, key);
  }, [heights, key]);

  if (!slot) return null;
  const { index } = slot;
  const column = index % columns;
  const step = `(100% + ${gap}px) / ${columns}`;
  return (
    // biome-ignore lint/a11y/useSemanticElements: see the list
    <div
      ref={element}
      className={heights ? styles.slot : `${styles.slot} ${styles.known}`}
      role="listitem"
      aria-posinset={index + 1}
      aria-setsize={section.count}
      data-slot={id}
      style={{
        top: slot.top,
        insetInlineStart: column === 0 ? 0 : `calc(${step} * ${column})`,
        inlineSize: columns === 1 ? '100%' : `calc(${step} - ${gap}px)`,
        height: heights ? undefined : slot.height,
      }}
    >
      <Fragment key={heights && !recycled ? key : undefined}>{tile(slot.item, index)}</Fragment>
    </div>
  );
}) as <T>(props: SlotProps<T>) => ReactNode;
