/*
 * Shows the downloads of the shared transfer manager as cards, or a placeholder when there are
 * none or the stored list can't be read. The screen keeps no copy of the tasks: the manager
 * changes them in place and notifies, and the subscription here makes React draw them again.
 * Buttons call the manager by task id, and their effect comes back the same way. A failed download
 * is told on its card, while an action that rejects is told in a toast.
 */
import { useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { DownloadTask } from '../download-task.ts';
import type { TransferManager } from '../transfer-manager.ts';
import { percentText, sizeLine, statusLabels } from '../transfer-texts.ts';
import styles from './transfers-screen.module.css';

/** The files that the shopper has downloaded, or is downloading. */
export function TransfersScreen() {
  const manager = useListenable(useAppState().transfers);
  const [error, setError] = useState<string>();
  // The manager hands out one shared promise for reading the list, so mounting the screen again
  // does not read the storage twice.
  useEffect(() => {
    // Cleared on unmount, so that a late failure no longer sets state on a screen that has gone.
    let isWanted = true;
    manager.initialize().catch(() => {
      if (isWanted) setError('فهرست فایل‌های دستگاه خوانده نشد.');
    });
    return () => {
      isWanted = false;
    };
  }, [manager]);
  // The getter builds a new array, newest first, at each reading; the task objects in it stay the
  // same.
  const { tasks } = manager;
  return (
    <div className={styles.page}>
      <AppBar title="دریافت‌ها" />
      {error !== undefined ? (
        <ZvEmpty icon="folder_off" title={error} />
      ) : tasks.length === 0 ? (
        <ZvEmpty
          icon="download"
          title="راهنمای پروژه بعدی شما"
          message="فایل‌ها و راهنماهای محصولات را دریافت کنید؛ پیشرفت و ادامه دریافت را همین‌جا ببینید."
        />
      ) : (
        <ZvReadableColumn>
          <ul className={styles.tasks}>
            {tasks.map((task) => (
              <li key={task.id}>
                <TransferCard manager={manager} task={task} />
              </li>
            ))}
          </ul>
        </ZvReadableColumn>
      )}
    </div>
  );
}

/**
 * The task prop keeps its identity while its fields change, so wrapping this in memo would leave a
 * card showing old values.
 */
function TransferCard({ manager, task }: { manager: TransferManager; task: DownloadTask }) {
  const { filename, status, error } = task;
  return (
    <Card className={styles.card}>
      <div className={styles.head}>
        <Icon name={status === 'completed' ? 'task' : 'draft'} className={styles.icon ?? ''} />
        <div className={styles.texts}>
          <span className={styles.name}>
            <bdi>{filename}</bdi>
          </span>
          <span className={styles.status} data-status={status}>
            {statusLabels[status]}
          </span>
        </div>
      </div>
      <Progress task={task} />
      <p className={styles.size}>{sizeLine(task)}</p>
      {error !== undefined && <p className={styles.error}>{error}</p>}
      <Actions manager={manager} task={task} />
    </Card>
  );
}

function Progress({ task: { status, progress } }: { task: DownloadTask }) {
  // Only a running download without a known progress gets the bar without a value. In other states
  // an unknown progress is drawn as 0, so that a paused or cancelled file does not look busy.
  const isOpenEnded = status === 'downloading' && progress === undefined;
  return (
    <div
      role="progressbar"
      aria-label="پیشرفت دریافت"
      aria-valuenow={progress === undefined ? undefined : Math.round(progress * 100)}
      aria-valuetext={progress === undefined ? statusLabels[status] : percentText(progress)}
      className={styles.progress}
    >
      <LinearProgress {...(!isOpenEnded && { value: progress ?? 0 })} />
    </div>
  );
}

function Actions({ manager, task }: { manager: TransferManager; task: DownloadTask }) {
  const context = useViewContext();
  const { id, status, restartRequired } = task;
  // A download that fails does not reject resume, since the manager records it on the task. What
  // lands here is, for instance, a partial file that could not be removed during a cancel.
  const attempt = (work: Promise<void>) => {
    work.catch(() => {
      ZvToast.show(context, 'این کار انجام نشد. فضای دستگاه و اتصال را بررسی کنید.', { kind: 'error' });
    });
  };
  // The three actions share one signature, so the name alone picks the method, and the call waits
  // for the click.
  const act = (action: 'pause' | 'resume' | 'cancel') => () => attempt(manager[action](id));
  // False also comes back when the finished file is no longer in storage, so the warning covers
  // that case too.
  const open = async () => {
    if (await manager.open(id)) return;
    ZvToast.show(context, 'برنامه‌ای برای باز کردن این فایل پیدا نشد.', { kind: 'warning' });
  };
  if (status === 'completed') {
    return (
      <div className={styles.actions}>
        <Button variant="tonal" onClick={() => attempt(open())}>
          باز کردن
        </Button>
      </div>
    );
  }
  // A cancelled task has nothing left to cancel and starts from zero, so it loses the cancel
  // button and offers a new download instead of going on. A failed one keeps both buttons.
  const isOver = status === 'cancelled';
  return (
    <div className={styles.actions}>
      {status === 'downloading' ? (
        <Button variant="tonal" onClick={act('pause')}>
          توقف
        </Button>
      ) : (
        <Button variant="tonal" onClick={act('resume')}>
          {isOver || restartRequired ? 'دریافت دوباره' : 'ادامه دریافت'}
        </Button>
      )}
      {!isOver && (
        <Button variant="text" onClick={act('cancel')}>
          لغو
        </Button>
      )}
    </div>
  );
}
