import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { usePageStack, useRoute } from '../pages/page-stack-view.tsx';
import { usePageName } from '../pages/use-page-name.tsx';
import { watchSize } from '../watch-size.ts';
import styles from './app-bar.module.css';
import { IconButton } from './icon-button.tsx';
import { widthOfLabel } from './width-of-label.ts';

export interface AppBarProps {
  /** A text is drawn as large as there is room for, on two lines if need be. */
  readonly title?: ReactNode;
  /** At the start, in place of the back button. */
  readonly leading?: ReactNode;
  readonly actions?: ReactNode;
  /** Below the title and part of the bar, such as tabs. */
  readonly bottom?: ReactNode;
}

/** The head of a page. Put it first in the page or in its scroller; it rises when content scrolls under it. */
export function AppBar({ title, leading, actions, bottom }: AppBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const scroller = useRef<Element>(undefined);
  useEffect(() => riseOnScroll(bar.current, scroller), []);
  // Another step of the page begins at its top.
  useLayoutEffect(() => {
    if (scroller.current?.isConnected === false) bar.current?.removeAttribute('data-scrolled');
  });
  useEffect(() => keepFocusClear(bar.current), []);
  const { canPop } = useRoute();
  const heading = usePageName();
  const Title = title ? 'h1' : 'div';
  return (
    <div ref={bar} className={styles.bar}>
      <div className={styles.row}>
        {leading ?? (canPop && <BackButton />)}
        <Title ref={heading} className={styles.title}>
          {typeof title === 'string' ? (
            <span className={styles.words} style={{ '--width': widthOfLabel(title) } as CSSProperties}>
              {title}
            </span>
          ) : (
            title
          )}
        </Title>
        {actions}
      </div>
      {bottom}
    </div>
  );
}

/** Does what system back does. */
function BackButton() {
  const stack = usePageStack();
  return <IconButton icon="arrow_back" label="بازگشت" data-repeats onClick={() => stack.maybePop()} />;
}

/** What takes the focus must not hide below the bar, which grows with the text. */
function keepFocusClear(bar: HTMLElement | null): (() => void) | undefined {
  const page = bar?.parentElement;
  if (!page) return undefined;
  return watchSize(bar, () => {
    page.style.scrollPaddingBlockStart = `${bar.offsetHeight}px`;
  });
}

/** Shelves and lists farther down scroll as well, but not under the bar. */
function isUnder(scroller: Element, bar: HTMLElement): boolean {
  const { top } = scroller.getBoundingClientRect();
  return top <= bar.getBoundingClientRect().bottom + 1 && scroller.scrollHeight > scroller.clientHeight;
}

function riseOnScroll(
  bar: HTMLElement | null,
  scroller: RefObject<Element | undefined>,
): (() => void) | undefined {
  const page = bar?.parentElement;
  if (!page) return undefined;
  const onScroll = ({ target }: Event) => {
    if (!(target instanceof Element)) return;
    // Once for each: a list that is flung must not have the page laid out for every answer.
    if (target !== scroller.current && isUnder(target, bar)) scroller.current = target;
    // Also when its content has become so short that it no longer scrolls.
    if (target === scroller.current) bar.toggleAttribute('data-scrolled', target.scrollTop > 0);
  };
  page.addEventListener('scroll', onScroll, { capture: true, passive: true });
  return () => page.removeEventListener('scroll', onScroll, { capture: true });
}
