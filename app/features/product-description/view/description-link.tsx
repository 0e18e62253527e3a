/*
 * Draws a link as a button with a menu of actions, and opens it through the `onOpen` of the
 * nearest `LinkScope`. The scope carries these services past the components in between, which need
 * not know of them. Touch and menu share one `open`, so a failure is told in the same toast either
 * way.
 */
import { createContext, use } from 'react';
import type { Uri } from '../../../base/uri.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { objectLinkActions, type ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { textDirection } from '../../../design/text/text-direction.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './description-link.module.css';

interface LinkServices {
  /**
   * May answer at once or later: `await` takes both, and a throw ends in the same `catch` as a
   * rejected promise.
   */
  readonly onOpen: (url: string) => Promise<void> | void;
  readonly feedback: PlayFeedback;
}

/** What follows the links of the description inside. */
export const LinkScope = createContext<LinkServices>({ onOpen: () => undefined, feedback: () => undefined });

/** A link among the words of a description, large enough for a finger. */
export function DescriptionLink({ url, label }: { url: Uri; label: string }) {
  const { onOpen, feedback } = use(LinkScope);
  const context = useViewContext();
  const address = url.toString();
  // Catches what `onOpen` throws, which is why both callers can let go of the promise with `void`.
  const open = async () => {
    try {
      await onOpen(address);
    } catch {
      ZvToast.show(context, 'باز کردن پیوند انجام نشد.', { kind: 'error' });
    }
  };
  // Opening comes first in the menu, before the general actions for links, which get the same
  // address and label.
  const actions: readonly ZvObjectAction[] = [
    { label: 'باز کردن پیوند', icon: 'open_in_new', onSelected: () => void open() },
    ...objectLinkActions(context, address, label),
  ];
  return (
    <ZvObjectRegion actions={actions} feedback={feedback} className={styles.region}>
      <Button
        variant="text"
        className={styles.link}
        icon={<Icon name="draft" size={17} />}
        onClick={() => void open()}
      >
        <span dir={textDirection(label)} className={styles.label}>
          {zvMixedTextSpan(label)}
        </span>
      </Button>
    </ZvObjectRegion>
  );
}
