import { type ReactNode, useState } from 'react';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import { LazyScroller, type LazyScrollerProps } from '../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../toolkit/lists/list-position.ts';
import { PullToRefresh } from '../toolkit/lists/pull-to-refresh.tsx';
import { ZvReadableColumn } from './layout.tsx';
import styles from './list-page.module.css';
import { PageProgress } from './page-progress.tsx';

interface ListPageProps extends Pick<LazyScrollerProps, 'position' | 'onNearEnd' | 'nearEnd'> {
  readonly title: string;
  readonly actions?: ReactNode;
  /** What the progress bar below the title stands for; none is shown without. */
  readonly loading?: string | false;
  readonly onRefresh: () => Promise<void>;
  readonly maxWidth?: number;
  /** Stays in sight below the list. */
  readonly foot?: ReactNode;
  readonly children: ReactNode;
}

/** Layout of a page with a list: title bar, progress bar, and a readable column with pull to refresh. */
export function ZvListPage(props: ListPageProps) {
  const { title, actions, loading = false, onRefresh, maxWidth, foot, children, ...scrolling } = props;
  const [own] = useState(() => new ListPosition());
  const { position = own } = scrolling;
  return (
    <div className={styles.page}>
      <AppBar title={title} actions={actions} />
      <PageProgress busy={loading !== false} label={loading || ''} />
      <PullToRefresh position={position} onRefresh={onRefresh} className={styles.list ?? ''}>
        <LazyScroller {...scrolling} position={position}>
          <ZvReadableColumn maxWidth={maxWidth}>{children}</ZvReadableColumn>
        </LazyScroller>
      </PullToRefresh>
      {foot && (
        <div className={styles.foot}>
          <ZvReadableColumn>{foot}</ZvReadableColumn>
        </div>
      )}
    </div>
  );
}
