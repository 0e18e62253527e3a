import type { ReactNode } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { usePress } from '../../../toolkit/gestures/use-press.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { capabilityFor, type ManagedValue } from './managed-value.ts';

interface ManagedStoreValueProps extends ManagedValue {
  readonly auth: AuthController;
  /** The shop has confirmed another title or rate. */
  readonly onChanged: () => void;
  readonly children: ReactNode;
}

const holdMs = 500;

/** A title or a rate that the shop's own people correct where it stands, by a long press. Nobody else notices it. */
export function ManagedStoreValue({ auth, productId, code, onChanged, children }: ManagedStoreValueProps) {
  const { platform } = useAppState();
  const stack = usePageStack();
  const context = useViewContext();
  const capability = capabilityFor({ code });
  const mayEdit = () => auth.allowsNativeAdmin(capability);
  const isOffered = useListenable(auth, mayEdit);

  const edit = async () => {
    const { showStoreValueEditor } = await import('./store-value-editor.tsx');
    const sessionId = auth.sessionIdentity;
    if (sessionId === undefined || !mayEdit() || !context.isCurrent) return;
    const value = { productId, code };
    const isConfirmed = await showStoreValueEditor(stack, { auth, value, sessionId, platform });
    if (!isConfirmed || !context.mounted || auth.sessionIdentity !== sessionId) return;
    onChanged();
    ZvToast.show(context, 'تغییر در فروشگاه تأیید شد.', { kind: 'success' });
  };

  if (!isOffered) return children;
  const hint = code === undefined ? 'ویرایش عنوان کالا' : 'ویرایش نرخ ارز';
  return (
    <Held hint={hint} onHeld={() => void edit()}>
      {children}
    </Held>
  );
}

function Held({ hint, onHeld, children }: { hint: string; onHeld: () => void; children: ReactNode }) {
  const press = usePress({ longPressMs: holdMs }, ({ type }) => {
    if (type === 'long press') onHeld();
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a finger's tap does nothing here
    <div
      ref={press}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard's menu key and Enter stand for the long press
      tabIndex={0}
      aria-description={hint}
      onKeyDown={({ key, target, currentTarget, repeat }) => {
        if (key === 'Enter' && !repeat && target === currentTarget) onHeld();
      }}
    >
      {children}
    </div>
  );
}
