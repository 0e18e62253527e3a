import type { ReactNode } from 'react';
import { render } from 'vitest-browser-react';
import { DeviceProvider } from '../device.tsx';
import { afterFrame } from '../frames.ts';
import { TestDevice } from '../test-device.testing.ts';
import { PageAids } from './page-aids.tsx';
import { PageStackController } from './page-stack.ts';
import { PageStack } from './page-stack-view.tsx';

/**
 * Shows a view as the first page of a stack on a device in memory, as large as the window. For tests.
 * `around` puts something between the device and the stack.
 */
export async function renderPage(
  view: ReactNode,
  device = new TestDevice(),
  around: (pages: ReactNode) => ReactNode = (pages) => pages,
) {
  document.documentElement.dir = 'rtl';
  document.documentElement.lang = 'fa';
  const stack = new PageStackController({ name: '/', view: () => view });
  const screen = await render(
    <div style={{ position: 'fixed', inset: 0 }}>
      <DeviceProvider device={device}>
        {around(<PageStack controller={stack} />)}
        <PageAids />
      </DeviceProvider>
    </div>,
  );
  screen.container.getBoundingClientRect(); // only what is laid out asks for its fonts
  await document.fonts.ready;
  await new Promise<void>(afterFrame); // lines that shrink into their room have been measured
  return { screen, stack, device };
}
