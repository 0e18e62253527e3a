/*
 * Shows the welcome pages side by side in a horizontal scroller and lets the shopper leave them.
 * The scroll offset is the only record of the current page: the buttons and the back guard move
 * the scroller, and `page` is worked out again from where it stands. Skipping and entering share
 * one task, which stores that the welcome is finished, so both buttons are busy together.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { persianDigits } from '../../../base/digits.ts';
import { ZvLogo } from '../../../design/logo.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { ScrollPosition } from '../../../toolkit/lists/scroll-position.ts';
import { useBackGuard } from '../../../toolkit/pages/page-stack-view.tsx';
import { usePageName } from '../../../toolkit/pages/use-page-name.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useTask } from '../../../toolkit/use-task.tsx';
import { WelcomeArt } from './welcome-art.tsx';
import styles from './welcome-screen.module.css';

/**
 * The titles also serve as React keys and so must differ. The spoken label of the bars has the
 * count of three written out, so it has to change along with this list.
 */
const pages = [
  {
    title: 'به فروشگاه\nزلورا خوش آمدید',
    text: 'محصولات متنوع را ببینید، مشخصات را مقایسه کنید و انتخابی دقیق داشته باشید.',
  },
  {
    title: 'کالای درست را\nراحت‌تر پیدا کنید',
    text: 'میان دسته‌ها بگردید، مشخصات را ببینید و با خیال راحت انتخاب کنید.',
  },
  {
    title: 'انتخاب‌هایتان\nهمیشه همراه شما',
    text: 'پس از ورود، سبد خرید و علاقه‌ها با حساب شما همراه‌اند؛ تغییرات آفلاین پس از اتصال همگام می‌شوند.',
  },
];
const lastPage = pages.length - 1;

/** What a new shopper sees first: three pages about the shop, and the way in. */
export function WelcomeScreen() {
  const hub = useAppState();
  const [position] = useState(() => new ScrollPosition('horizontal'));
  const name = usePageName();
  const view = useRef<HTMLDivElement>(null);
  // What `attach` returns becomes the effect's cleanup.
  useLayoutEffect(() => (view.current ? position.attach(view.current) : undefined), [position]);
  // The nearest page wins: at a width of 400 an offset of 150 gives 0 and one of 220 gives 1. A
  // width of 0 is replaced by 1, as 0 / 0 would be NaN.
  const page = useListenable(position, ({ offset, viewport }) =>
    Math.min(lastPage, Math.round(offset / (viewport || 1))),
  );

  const context = useViewContext();
  const [finishing, finish] = useTask(async () => {
    try {
      await hub.settings.finishWelcome();
    } catch (error) {
      ZvToast.show(context, 'ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.', { kind: 'error' });
      // Thrown on after the toast, so that the task ends as failed and not as done.
      throw error;
    }
  });

  // True keeps the back step here. On the first page it is let through, unless the welcome is just
  // being stored; then it is held without turning a page.
  useBackGuard(() => {
    if (page > 0 && !finishing) position.jumpTo((page - 1) * position.viewport);
    return page > 0 || finishing;
  });

  return (
    <div className={styles.screen}>
      <div className={styles.top}>
        <ZvLogo width={140} />
        <Button variant="text" busy={finishing} onClick={finish}>
          رد کردن
        </Button>
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: keys turn its pages, in which nothing takes the focus */}
      <div ref={view} className={styles.pages} tabIndex={0} aria-live="polite">
        {pages.map(({ title, text }, index) => (
          <section key={title} className={styles.page} inert={index !== page}>
            <div className={styles.content}>
              <WelcomeArt page={index} />
              <h1 ref={index === 0 ? name : undefined} className={styles.title}>
                {title}
              </h1>
              <p className={styles.text}>{text}</p>
            </div>
          </section>
        ))}
      </div>
      <div className={styles.bars} role="img" aria-label={`صفحه ${persianDigits(String(page + 1))} از ۳`}>
        {pages.map(({ title }, index) => (
          <span key={title} className={styles.bar} data-current={index === page || undefined} />
        ))}
      </div>
      <div className={styles.bottom}>
        <Button
          wide
          icon="arrow_forward"
          iconAt="end"
          busy={finishing}
          data-repeats
          onClick={() =>
            page === lastPage ? finish() : void position.animateTo((page + 1) * position.viewport, 300)
          }
        >
          {page === lastPage ? 'ورود به فروشگاه' : 'ادامه'}
        </Button>
      </div>
    </div>
  );
}
