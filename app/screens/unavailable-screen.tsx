import type { ComponentType } from 'react';
import { ZvNoticePage } from '../design/notice-page.tsx';
import { usePageStack } from '../toolkit/page-stack-view.tsx';

/** Stands for a page that this version does not have yet, and says so. */
export function unavailableScreen<Props extends object>(title: string): ComponentType<Props> {
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, as its module loads
  return function UnavailableScreen() {
    const stack = usePageStack();
    return (
      <ZvNoticePage
        barTitle={title}
        icon="lock"
        title="این بخش هنوز فعال نیست"
        actionLabel="بازگشت"
        onAction={() => void stack.maybePop()}
      />
    );
  };
}
