import { type CSSProperties, createContext, type ReactNode, type Ref, use, useId } from 'react';
import type { StackRoute } from '../pages/stack-route.ts';
import styles from './modal-frame.module.css';

const TitleContext = createContext<string | undefined>(undefined);

/** The dimmed page and, over it, the surface of a dialog, sheet or menu. */
export function ModalFrame({
  route,
  label,
  dismissible = true,
  dimmed = true,
  className,
  style,
  edge,
  surface,
  isDialog = true,
  children,
}: {
  route: StackRoute;
  /** The name for screen readers, when no `ModalTitle` stands inside. */
  label?: string | undefined;
  /** A touch beside the surface closes it. */
  dismissible?: boolean | undefined;
  /** `wide`: on a phone nothing is left to see of the page. */
  dimmed?: boolean | 'wide';
  className: string | undefined;
  style?: CSSProperties;
  /** The side from which it comes, when it comes from one. */
  edge?: 'bottom' | 'start';
  surface?: Ref<HTMLDivElement>;
  /** False when what stands inside says itself what it is, as a menu does. */
  isDialog?: boolean | undefined;
  children: ReactNode;
}) {
  const titleId = useId();
  return (
    <TitleContext value={titleId}>
      <div
        data-part="scrim"
        aria-hidden
        className={dimmed ? styles.scrim : styles.clearScrim}
        data-dims={dimmed}
        onClick={dismissible ? () => route.stack.maybePop() : undefined}
      />
      <div
        ref={surface}
        data-part="surface"
        data-edge={edge}
        className={className}
        style={style}
        tabIndex={-1}
        {...(isDialog && { role: 'dialog', 'aria-modal': true, 'aria-label': label })}
        {...(isDialog && label === undefined && { 'aria-labelledby': titleId })}
      >
        {children}
      </div>
    </TitleContext>
  );
}

/** The title of a dialog or sheet, which also names it for screen readers. */
export function ModalTitle({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <h2 id={use(TitleContext)} className={`${styles.title} ${className ?? ''}`}>
      {children}
    </h2>
  );
}
