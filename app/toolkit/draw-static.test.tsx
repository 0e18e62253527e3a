/*
 * Draws one view with React and with drawStatic and compares the markup, then clicks the static
 * copy to see that its handler was attached.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Button } from './controls/button.tsx';
import { LinearProgress } from './controls/linear-progress.tsx';
import { drawStatic } from './draw-static.tsx';

test('a view looks the same as when React draws it, and answers a click', async () => {
  const clicks: string[] = [];
  const view = (by: string) => (
    <main className="page" style={{ padding: 8, insetInlineStart: '4px' }} aria-hidden={false} inert>
      <Button variant="tonal" icon="refresh" wide disabled={false} onClick={() => clicks.push(by)}>
        تلاش {1}
      </Button>
      {[false, null, 'متن', <LinearProgress key="bar" value={0.5} />]}
    </main>
  );
  const { container } = await render(view('React'));
  const drawn = document.createElement('div');
  drawn.append(drawStatic(view('static')));
  // Compares text, so even the order of the attributes has to agree.
  expect(drawn.innerHTML).toBe(container.innerHTML);
  drawn.querySelector('button')?.click();
  // `by` tells the two drawings apart: only the handler of the clicked one may have run.
  expect(clicks).toEqual(['static']);
});
