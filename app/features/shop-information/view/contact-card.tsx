/*
 * Draws one contact entry as a card with a large tap target and a list of further actions. Whether
 * `onOpen` is given decides three things at once: what the tap does, which actions there are, and
 * whether a separate control for opening stands beside the text. The card keeps no state, and the
 * caller supplies both opening and copying.
 */
import type { ZvHaptic } from '../../../design/haptic.ts';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import { useMedia } from '../../../toolkit/use-media.tsx';
import styles from './contact-card.module.css';

/**
 * `openLabel` belongs with `onOpen`: it names both the action and the control beside the text, and
 * is empty when left out.
 */
export interface ContactCardProps {
  readonly icon: IconName;
  readonly title: string;
  readonly value: string;
  readonly onCopy: () => void;
  readonly feedback: (cue: ZvHaptic) => void;
  /** Opens the value in another application. */
  readonly onOpen?: (() => void) | undefined;
  readonly openLabel?: string;
  /** The value is written from left to right. */
  readonly leftToRight?: boolean;
  readonly emphasized?: boolean;
}

/** Card of a phone number, address or the like of the shop: a tap opens it where that is possible, else copies it. */
export function ContactCard(props: ContactCardProps) {
  const { icon, title, value, onCopy, feedback, onOpen, openLabel = '' } = props;
  // Opening comes first where it is possible: a card with `onOpen` has two actions, one without it
  // just the copying.
  const actions: readonly ZvObjectAction[] = [
    ...(onOpen ? [{ label: openLabel, icon, onSelected: onOpen }] : []),
    { label: 'کپی', icon: 'content_copy', onSelected: onCopy },
  ];
  return (
    <ZvObjectRegion actions={actions} feedback={feedback} runSingleAction>
      <Card className={styles.card}>
        <button type="button" className={styles.tap} onClick={onOpen ?? onCopy}>
          <Icon name={icon} className={styles.icon ?? ''} />
          <span className={styles.texts}>
            <span className={styles.title}>{title}</span>
            <span
              className={classNames(
                styles.value,
                props.leftToRight && styles.leftToRight,
                props.emphasized && styles.emphasized,
              )}
              dir={props.leftToRight ? 'ltr' : undefined}
            >
              {value}
            </span>
          </span>
        </button>
        {onOpen && <OpenControl label={openLabel} onOpen={onOpen} />}
      </Card>
    </ZvObjectRegion>
  );
}

/** In words where there is room for them. */
function OpenControl({ label, onOpen }: { label: string; onOpen: () => void }) {
  // Read on a line of its own, because behind `&&` the hook would be skipped for large text, and
  // React needs the same hooks in each render.
  const isWide = useMedia('(min-width: 720px)');
  // A text of 14 that scales to 17.5 still leaves room for words, one that scales to 18.2 does
  // not, however wide the window is.
  const hasRoom = useScaledText(14) <= 18 && isWide;
  return hasRoom ? (
    <Button variant="tonal" className={styles.open} onClick={onOpen}>
      {label}
    </Button>
  ) : (
    <IconButton
      icon={<Icon name="open_in_new" size={20} />}
      label={label}
      className={styles.open}
      onClick={onOpen}
    />
  );
}
