import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react';
import type { PageStackController } from '../pages/page-stack.ts';
import type { RouteOptions, StackRoute } from '../pages/stack-route.ts';
import { coveringTransition } from '../pages/transitions.ts';
import styles from './dialog.module.css';
import { keepHead } from './keep-head.ts';
import { ModalFrame, ModalTitle } from './modal-frame.tsx';

export interface DialogOptions<T> {
  readonly name?: string;
  /** Draws the inside; `route.close(result)` ends the dialog. */
  view(route: StackRoute<T>): ReactNode;
  /** The name for screen readers, when there is no title inside. */
  readonly label?: string;
  /** A touch beside the dialog closes it, unless this is false; system back always may. */
  readonly dismissible?: boolean;
  /** The widest it may become, in points; 560 when not given. */
  readonly width?: number;
  /** As large as the screen, without a frame: the view brings its own background. */
  readonly fullScreen?: boolean;
  /** The view leaves nothing of the page to see, always or on a phone. */
  readonly covers?: 'screen' | 'phone';
}

/** Shows a dialog over everything on the stack and waits for its answer; none when it was merely left. */
export function showDialog<T>(stack: PageStackController, options: DialogOptions<T>): Promise<T | undefined> {
  return stack.push(dialogRoute(options));
}

/** The same as a route, for those who keep hold of it: `stack.open(dialogRoute(…))`. */
export function dialogRoute<T>(options: DialogOptions<T>): RouteOptions<T> {
  return {
    kind: 'dialog',
    name: options.name,
    ...(options.covers === 'screen' && { transition: coveringTransition }),
    view: (route) => <DialogFrame options={options} route={route} />,
  };
}

function DialogFrame<T>({ options, route }: { options: DialogOptions<T>; route: StackRoute<T> }) {
  const { label, dismissible, fullScreen, covers, width = 560 } = options;
  const surface = useRef<HTMLDivElement>(null);
  useLayoutEffect(
    () => (surface.current && !fullScreen ? keepHead(surface.current) : undefined),
    [fullScreen],
  );
  return (
    <ModalFrame
      route={route}
      surface={surface}
      label={label}
      dismissible={dismissible}
      dimmed={covers === undefined || (covers === 'phone' && 'wide')}
      className={fullScreen ? styles.fullScreen : styles.dialog}
      style={{ '--widest': `${width}px` } as CSSProperties}
    >
      {options.view(route)}
    </ModalFrame>
  );
}

/** The usual inside of a dialog: what it asks or tells, and the buttons below. */
export function AlertDialog({
  icon,
  title,
  actions,
  children,
}: {
  icon?: ReactNode;
  title: ReactNode;
  actions?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <div className={styles.alert} data-icon={icon ? '' : undefined}>
      {icon ? <div className={styles.icon}>{icon}</div> : null}
      <ModalTitle>{title}</ModalTitle>
      {children === undefined ? null : <div className={styles.content}>{children}</div>}
      {actions ? <div className={styles.actions}>{actions}</div> : null}
    </div>
  );
}
