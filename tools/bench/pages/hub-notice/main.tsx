import { Profiler } from 'react';
import { createRoot } from 'react-dom/client';
import { createRootState } from '../../../../app/application.tsx';
import { ZvAppearance } from '../../../../app/design/theme/appearance.ts';
import { createPagePlatform } from '../../../../app/platform/page-platform.ts';
import { ZelvoraApp } from '../../../../app/screens/root/zelvora-app.tsx';
import '../../../../app/design/theme/theme.css';
import '../../../../app/toolkit/base.css';

let renders = 0;
const platform = createPagePlatform();
const state = createRootState(platform, new ZvAppearance(platform.preferences));
const { hub } = state;
const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <Profiler id="application" onRender={() => renders++}>
      <ZelvoraApp root={state} />
    </Profiler>,
  );
}
void hub.initialize();

Object.assign(window, {
  /** How often React draws anything in the two frames after the hub has given notice of nothing. */
  rendersAfterNotice: async () => {
    const before = renders;
    hub.notifyListeners();
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    return renders - before;
  },
  drawn: () => renders,
});
