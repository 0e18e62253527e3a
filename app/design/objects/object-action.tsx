import type { ReactElement } from 'react';
import { Icon } from '../../toolkit/controls/icon.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import type { MenuItem } from '../../toolkit/overlays/menu.tsx';
import type { ViewContext } from '../view-context.ts';
import { copyObjectText } from './copy-object-text.ts';

/** Something that can be done with what is pointed at: a product, a photo, a link, a code. */
export interface ZvObjectAction {
  readonly label: string;
  readonly icon: IconName | ReactElement;
  readonly onSelected: () => void;
}

export function menuItemsOf(actions: readonly ZvObjectAction[]): MenuItem<ZvObjectAction>[] {
  return actions.map((action) => ({
    value: action,
    label: action.label,
    icon: typeof action.icon === 'string' ? <Icon name={action.icon} /> : action.icon,
  }));
}

/** What can be done with every link; `beforeShare` comes between the two. */
export function objectLinkActions(
  context: ViewContext,
  link: string,
  title: string,
  { beforeShare }: { beforeShare?: ZvObjectAction | undefined } = {},
): ZvObjectAction[] {
  const copy = () => void copyObjectText(context, link, 'پیوند کپی شد.');
  // What becomes of it is said by the share sheet.
  const share = () => void context.device?.share({ text: `${title}\n${link}` }).catch(() => undefined);
  return [
    { label: 'کپی پیوند', icon: 'link', onSelected: copy },
    ...(beforeShare ? [beforeShare] : []),
    { label: 'اشتراک پیوند', icon: 'share', onSelected: share },
  ];
}
