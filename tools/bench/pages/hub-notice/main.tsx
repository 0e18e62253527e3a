import { options } from 'preact';
import { startApplication } from '../../../../app/application.tsx';
import { ZvAppearance } from '../../../../app/design/theme/appearance.ts';
import { verifyDistributionStartup } from '../../../../app/features/updates/distribution-policy.ts';
import { createPagePlatform } from '../../../../app/platform/page-platform.ts';
import '../../../../app/design/theme/theme.css';
import '../../../../app/toolkit/base.css';
import '../../../../app/toolkit/effects.ts';

/** How many views were drawn, for the first time or again. */
let renders = 0;
const { diffed } = options;
options.diffed = (view) => {
  if (typeof view.type === 'function') renders++;
  diffed?.(view);
};

const platform = createPagePlatform();
const policy = await verifyDistributionStartup(true, () =>
  platform.channels.invoke('zelvora/platform', 'getDistributionContext'),
);
const page = document.getElementById('root');
if (!page) throw new Error('No page');
const { hub } = startApplication(page, {
  platform,
  appearance: new ZvAppearance(platform.preferences),
  policy,
});

Object.assign(window, {
  /**
   * How many views are drawn because the hub has given notice of nothing: that happens before the page comes to its
   * next task, which may bring true news.
   */
  rendersAfterNotice: async () => {
    const before = renders;
    hub.notifyListeners();
    for (let step = 0; step < 100; step++) await undefined;
    return renders - before;
  },
  drawn: () => renders,
});
