/*
 * Shows which application on the phone hears of opened products, and runs the dialogs that choose
 * one. A press hands `state.edit` a set of callbacks; the state talks to the phone and calls back
 * for the package name, the confirmation and the messages, so the order of the steps lies in the
 * state and not here. With a target the row shows its name and a press ends it; without one a
 * press begins a choice. After an edit the state reads the target again while the page is mounted,
 * and the row follows that reading.
 */
import { Fragment, type ReactNode, useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { ProductEventSettingsState, type ReceiverTalk } from '../product-event-settings-state.ts';
import styles from './product-event-settings.module.css';

/** The application on the phone that hears which products are opened, and the way to choose or end it. */
export function ProductEventSettings() {
  const { channels } = useAppState().platform;
  const context = useViewContext();
  const stack = usePageStack();
  // Made once and kept for the life of the row: a state made anew in a render would be busy again
  // and forget its target. A later change of `channels` does not reach it.
  const [state] = useState(() => new ProductEventSettingsState(channels));
  useEffect(() => {
    // The state begins busy, and `edit` returns at once while it is; without this first reading
    // the row would ignore every press.
    void state.refresh();
    return () => state.dispose();
  }, [state]);
  const { target, busy } = useListenable(state);
  const talk: ReceiverTalk = {
    // A getter, since the state asks again after its waits; a plain value would still say what was
    // true at the press.
    get mounted() {
      return context.mounted;
    },
    // Cancelling closes with nothing, and the choice ends without a word. An empty field closes
    // with '' instead, which counts as a name and is put to the phone.
    askPackage: () =>
      showDialog<string>(stack, {
        view: (route) => <PackageQuestion onAnswer={(name) => route.close(name)} />,
      }),
    // Only `true` lets the choice go on; a dialog that closes with anything else leaves the
    // phone's setting alone.
    confirm: (name) =>
      showDialog<boolean>(stack, {
        view: (route) => <ReceiverQuestion name={name} onAnswer={(yes) => route.close(yes)} />,
      }),
    tell: (text, kind) => void ZvToast.show(context, text, { kind }),
  };
  // Serves both rows, as the state itself decides between choosing and ending by its target. A
  // second press during a running edit does nothing.
  const edit = () => void state.edit(talk);
  const title = 'رویدادهای کالا';
  // The target is also undefined before the first reading ends and while a first choice is under
  // way; `busy` tells these from a setting that is off.
  if (target === undefined) {
    return (
      <ListTile
        leading="hub"
        title={title}
        subtitle={busy ? 'در حال بررسی…' : 'خاموش • ارسال شناسه و پیوند کالا به برنامهٔ انتخابی'}
        trailing={<Icon name="chevron_right" />}
        onPress={edit}
      />
    );
  }
  // The button has no handler of its own. Its click rises to this element, so the button and the
  // rest of the row lead to the same single call of `edit`.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside stands for the whole
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard presses the button inside
    <div onClick={edit}>
      <ListTile
        leading="hub"
        title={title}
        subtitle={
          <span className={styles.target} dir="ltr">
            {breakable(target)}
          </span>
        }
        trailing={
          <Button variant="text" busy={busy}>
            قطع اتصال
          </Button>
        }
      />
    </div>
  );
}

/** The name of a package may be broken behind its dots. */
function breakable(name: string): ReactNode {
  // Splitting behind the dots keeps each dot with the part before it: 'org.example.receiver' gives
  // 'org.', 'example.' and 'receiver', with a possible break before the second and third. A `wbr`
  // adds no character, so the name still reads as one text.
  return name.split(/(?<=\.)/).map((part, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place alone
    <Fragment key={place}>
      {place > 0 && <wbr />}
      {part}
    </Fragment>
  ));
}

function PackageQuestion({ onAnswer }: { onAnswer: (name?: string) => void }) {
  const [text, setText] = useState('');
  // The phone's reply is accepted only if its package equals this name exactly, so a stray space
  // around it would make the choice fail.
  const answer = () => onAnswer(text.trim());
  return (
    <AlertDialog
      title="برنامهٔ دریافت‌کننده"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer()}>
            انصراف
          </Button>
          <Button onClick={answer}>بررسی برنامه</Button>
        </>
      }
    >
      <div className={styles.question}>
        شناسهٔ بستهٔ یک برنامهٔ مورد اعتماد را وارد کنید که برای دریافت رویداد باز شدن کالا تنظیم شده است.
        <TextField
          label="شناسهٔ بسته"
          placeholder="org.example.receiver"
          dir="ltr"
          data-autofocus
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="off"
          spellCheck={false}
          maxLength={200}
          value={text}
          onChange={setText}
          onSubmit={answer}
        />
      </div>
    </AlertDialog>
  );
}

/**
 * Comes up only after the phone has given an identity for `name`. Until the answer is yes, nothing
 * has been set on the phone.
 */
function ReceiverQuestion({ name, onAnswer }: { name: string; onAnswer: (yes: boolean) => void }) {
  return (
    <AlertDialog
      title="ارسال رویدادهای کالا؟"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer(false)}>
            انصراف
          </Button>
          <Button onClick={() => onAnswer(true)}>فعال‌سازی</Button>
        </>
      }
    >
      <p className={styles.receiver} dir="ltr">
        {breakable(name)}
      </p>
      این برنامه از این پس با هر بار باز کردن صفحهٔ کالا یا انتخاب مدل، شناسه و پیوند عمومی آن را دریافت می‌کند
      و می‌تواند سابقهٔ بازدید شما را ذخیره کند. اطلاعات حساب و سفارش ارسال نمی‌شود. هر زمان بخواهید می‌توانید
      ارسال را از همین‌جا قطع کنید.
    </AlertDialog>
  );
}
