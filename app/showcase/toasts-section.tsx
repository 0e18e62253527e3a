/*
 * Shows toasts in two ways: live ones, raised by buttons through `ZvToast`, and a still card for
 * each sample message. The live path takes the text from the same list as the cards, except for
 * the toast with an action and the one that changes while it is up, which have their own. The
 * still cards need a presenter too, and get one made here.
 */
import { useState } from 'react';
import { ZvNativeFeedback } from '../design/native-feedback.ts';
import type { ToastContent, ZvToastKind } from '../design/toasts/notices.ts';
import { ZvToast } from '../design/toasts/toast.ts';
import { ToastCard } from '../design/toasts/toast-card.tsx';
import { ToastPresenter } from '../design/toasts/toast-presenter.ts';
import { useViewContext } from '../design/use-view-context.tsx';
import { Button } from '../toolkit/controls/button.tsx';
import { Specimen } from './section.tsx';

const undo = { label: 'بازگردانی', onPressed: () => undefined };

/**
 * The text is the key of its card below, so no two may be alike.
 */
const messages: readonly ToastContent[] = [
  { kind: 'info', text: 'این کالا از قبل در فهرست مقایسه است.' },
  { kind: 'success', text: 'کد کالا کپی شد.' },
  { kind: 'warning', text: 'اتصال برقرار نشد. قیمت‌ها ممکن است تازه نباشند.' },
  { kind: 'error', text: 'کپی انجام نشد.' },
  { kind: 'loading', text: 'در حال به‌روزرسانی سبد خرید…' },
  { kind: 'info', text: 'از سبد خرید حذف شد.', action: undo },
  {
    kind: 'error',
    text: 'کپی خودکار انجام نشد. کد را برای کپی دستی انتخاب کنید.',
    action: { ...undo, label: 'انتخاب کد' },
  },
];

export function ToastsSection() {
  const context = useViewContext();
  // Made in the initializer function, so a new render keeps the same presenter instead of building
  // another.
  const [still] = useState(() => new ToastPresenter(new ZvNativeFeedback()));
  // Takes the first message of that kind and passes on its text alone. For `error` that is the
  // fourth entry, not the last one with its action.
  const show = (kind: ZvToastKind) => {
    const message = messages.find((other) => other.kind === kind);
    if (message) ZvToast.show(context, message.text, { kind });
  };
  const work = () => {
    // There may be no handle, hence the `?.` below; otherwise the same toast turns from loading to
    // success after two seconds.
    const handle = ZvToast.show(context, 'در حال ارسال…', { kind: 'loading' });
    setTimeout(() => handle?.update('ارسال شد.', 'success'), 2000);
  };
  return (
    <>
      <Specimen title="نمایش" row>
        <Button variant="tonal" onClick={() => show('success')}>
          موفق
        </Button>
        <Button variant="tonal" onClick={() => show('error')}>
          خطا
        </Button>
        <Button variant="tonal" onClick={work}>
          کار در جریان
        </Button>
        <Button
          variant="tonal"
          onClick={() => ZvToast.show(context, 'از سبد خرید حذف شد.', { action: undo })}
        >
          با دکمه
        </Button>
      </Specimen>
      <Specimen title="همهٔ گونه‌ها">
        {messages.map((message, id) => (
          <div key={message.text} style={{ containerType: 'inline-size', maxInlineSize: 520 }}>
            <ToastCard notice={{ ...message, id, revision: 0, key: undefined }} toasts={still} />
          </div>
        ))}
      </Specimen>
    </>
  );
}
