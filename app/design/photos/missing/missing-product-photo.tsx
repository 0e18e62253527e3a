/*
 * Shows one of three forms in place of a product's photo: a panel when no name is given, otherwise
 * a card, or a lone button when compact. The outer component gathers what the forms need from two
 * sources: its own `PhotoRequestState` tells whether a wish is being sent and what went wrong, and
 * the shared `requests` tells whether one was already made. It passes them on as one `Request`
 * object, so the forms hold no state themselves. A click goes through `confirm`, which opens the
 * question and reports a failure.
 */
import { useLayoutEffect, useState } from 'react';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { showDialog } from '../../../toolkit/overlays/show.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { ShrunkBox, ShrunkLine } from '../../text/shrunk.tsx';
import { ZvToast } from '../../toasts/toast.ts';
import { useViewContext } from '../../use-view-context.tsx';
import { ZvMissingPhotoMark } from './missing-photo-mark.tsx';
import styles from './missing-product-photo.module.css';
import { PhotoRequestState, type PhotoRequests } from './photo-request-state.ts';

/**
 * The import sits inside the function, so the question's module is not loaded together with this
 * one.
 */
const PhotoQuestion = lazyScreen(async () => (await import('./photo-question.tsx')).PhotoQuestion);

export interface MissingProductPhotoProps {
  readonly productId: number;
  /** The application's one `PhotoCaptureRequest`. */
  readonly requests: PhotoRequests;
  /** With it the photo's place is a card, for tiles and shelves. */
  readonly productName?: string | undefined;
  /** The shopper may ask for a photo of this very product. */
  readonly allowed?: boolean;
  /** Instead of the card a button alone, where there is little room. */
  readonly compact?: boolean;
}

/** Stands where a product has no photo, and lets the shopper ask for one. */
export function MissingProductPhoto({
  productId,
  requests,
  productName,
  allowed = true,
  compact = false,
}: MissingProductPhotoProps) {
  const stack = usePageStack();
  const context = useViewContext();
  // The initialiser runs once per mounted view, so the same state object survives later renders
  // and the effects below do not run again because of it.
  const [state] = useState(() => new PhotoRequestState());
  const isSubmitting = useListenable(state, (current) => current.isSubmitting);
  const message = useListenable(state, (current) => current.message);
  // Read from the shared object and not from `state`, so a wish made in one view of a product
  // shows in its other views too.
  const requested = useListenable(requests, (current) => current.alreadyRequested(productId));
  // A layout effect hands over new inputs before the browser paints, so a click cannot meet a
  // state that still holds the previous product.
  useLayoutEffect(
    () => state.update({ productId, requests, allowed }),
    [state, productId, requests, allowed],
  );
  // Kept apart from the effect above on purpose of its dependencies: as that effect's cleanup it
  // would clear the inputs at each change of product or permission, not just when the view goes
  // away.
  useLayoutEffect(() => () => state.update(undefined), [state]);

  const confirm = () => {
    // A keyboard that stays open would cover the question.
    const focused = document.activeElement;
    // The panel, which has no product name, leaves the focus where it is.
    if (productName !== undefined && focused?.matches('input, textarea')) (focused as HTMLElement).blur();
    // The first callback opens the question and passes on its answer, the second receives the
    // words of a failure. They become a toast only for the card and the button, since the panel
    // shows `message` in its own place.
    void state.confirm(
      () =>
        showDialog<boolean>(stack, { view: (route) => <PhotoQuestion route={route} name={productName} /> }),
      (failure) => productName !== undefined && ZvToast.show(context, failure, { kind: 'error' }),
    );
  };
  const isPossible = productId >= 1 && !isSubmitting && !requested;
  const request = { requested, isSubmitting, message, isPossible, confirm };
  // Without a name the panel is chosen, whatever `compact` says.
  if (productName === undefined) return <Panel {...request} />;
  // `mayAsk` decides whether a wish is offered at all, `isPossible` whether it can be pressed now.
  // A product already requested keeps `mayAsk`, so its card still shows the pill, with the label
  // for a request that was made.
  const mayAsk = allowed && productId >= 1;
  if (!compact) return <Card {...request} name={productName} mayAsk={mayAsk} />;
  return mayAsk ? <TextButton {...request} /> : null;
}

interface Request {
  readonly requested: boolean;
  readonly isSubmitting: boolean;
  readonly message: string | undefined;
  /** Nothing speaks against asking now. */
  readonly isPossible: boolean;
  readonly confirm: () => void;
}

function labelOf({ requested, isSubmitting }: Request, wish: string): string {
  // Sending is tested first, so its label wins while a request is both under way and already
  // noted.
  if (isSubmitting) return 'در حال ثبت…';
  return requested ? 'درخواست ثبت شد' : wish;
}

function iconOf({ requested }: Request) {
  return requested ? 'check' : 'outlined/add_a_photo';
}

/** For the product's own page. */
function Panel(request: Request) {
  const { requested, message, isPossible, confirm } = request;
  return (
    <div className={styles.panel}>
      <div className={styles.title}>
        <svg className={styles.frame} viewBox="0 0 24 24" width={22} height={22} aria-hidden="true">
          <path d="M4 4h16v16H4ZM4 16l5-5 4 4 3-3 4 4M8 8h0" />
        </svg>
        عکس ثبت نشده
      </div>
      <Button variant="primary" icon={iconOf(request)} disabled={!isPossible} onClick={confirm}>
        {labelOf(request, 'درخواست عکس کالا')}
      </Button>
      {message !== undefined ? (
        <p role="status" className={styles.message}>
          {message}
        </p>
      ) : (
        requested && <p className={styles.message}>درخواست عکس قبلاً ثبت شده است.</p>
      )}
    </div>
  );
}

/** For tiles: touched as a whole. */
function Card({ name, mayAsk, ...request }: Request & { name: string; mayAsk: boolean }) {
  const { requested, isSubmitting, isPossible, confirm } = request;
  const content = (
    <ShrunkBox>
      <span className={styles.content}>
        {requested ? <Icon name="check_circle" className={styles.done} /> : <ZvMissingPhotoMark size={31} />}
        <span className={styles.none}>تصویر ثبت نشده</span>
        {mayAsk && (
          <span className={styles.pill} aria-live={requested || isSubmitting ? 'polite' : undefined}>
            <Icon name={iconOf(request)} size={14} />
            {labelOf(request, 'درخواست تصویر')}
          </span>
        )}
      </span>
    </ShrunkBox>
  );
  // `undefined` makes React leave the attribute out; `false` would be written as the text "false",
  // and a selector on the bare attribute would still match.
  const look = { className: styles.card, 'data-requested': requested || undefined };
  // The whole tile is one button, and the pill inside it a mere span. While a wish is being sent,
  // or after it was made, the same content stands in a plain box, which cannot be pressed.
  return mayAsk && isPossible ? (
    <Ink {...look} onClick={confirm}>
      <span className={styles.unseen}>{name}: </span>
      {content}
    </Ink>
  ) : (
    <div {...look}>
      <span className={styles.unseen}>{name}: </span>
      {content}
    </div>
  );
}

/**
 * Unlike the card this stays a button when asking is not possible, only disabled. It does not show
 * `message`.
 */
function TextButton(request: Request) {
  return (
    <Button variant="text" className={styles.button} disabled={!request.isPossible} onClick={request.confirm}>
      <ShrunkLine>
        <span className={styles.label}>
          <Icon name={iconOf(request)} size={17} />
          {labelOf(request, 'درخواست تصویر')}
        </span>
      </ShrunkLine>
    </Button>
  );
}
