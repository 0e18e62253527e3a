import { isJsonObject } from '../../app/base/json.ts';
import type { Host } from '../host.ts';
import type { Page } from '../host-channels.ts';

/** Takes what the widgets on the home screen show. */
export function homeWidgets({ channels, widgets }: Host) {
  let source: Page | undefined;
  return channels.answer('zelvora/home_widgets', {
    replace: (data, page) => {
      if (!isJsonObject(data)) return false;
      widgets.replace(data);
      if (page !== source) {
        source = page;
        // Unless another window has taken over meanwhile.
        void page.closed.then(() => page === source && widgets.dropPersonal());
      }
      return true;
    },
  });
}
