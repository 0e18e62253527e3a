/*
 * Checks a description as it is drawn and used: programs, links, a list and tables. The tests draw
 * their HTML through `openDescription`, which hands back the screen, a test device, the feedback
 * given so far and a `write` that puts other HTML in the same place. Some compare widths and the
 * tops of lines, so they need real layout and the theme's styles.
 */
import { expect, test } from 'vitest';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { WithValue } from '../../../toolkit/controls/test-value.testing.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { ZvProductDescription } from './product-description.tsx';
import '../../../design/theme/theme.css';

const nothing = () => undefined;

async function openDescription(html: string, onOpen: (url: string) => Promise<void> | void = nothing) {
  const device = new TestDevice();
  const cues: unknown[] = [];
  // Every draw puts its newest `change` here. The function handed back looks it up on each call,
  // so it does not hold on to an old one.
  let write: (html: string) => void = nothing;
  const view = (
    <WithValue start={html}>
      {(shown, change) => {
        write = change;
        // The box keeps to the height of its surroundings and scrolls, so what comes far down
        // begins out of sight.
        return (
          <div style={{ blockSize: '100%', overflow: 'auto' }}>
            <ZvProductDescription
              html={shown}
              baseUri={undefined}
              onOpen={onOpen}
              feedback={(cue) => cues.push(cue)}
            />
          </div>
        );
      }}
    </WithValue>
  );
  const { screen, stack } = await renderPage(view, device, (pages) => <ZvToastHost>{pages}</ZvToastHost>);
  return { screen, stack, device, cues, write: (next: string) => write(next) };
}

/**
 * The indented line and the closing line break would betray any white space that gets lost on the
 * way.
 */
const program = 'void setup() {\n  pinMode(2, OUTPUT);\n}\n';
const block = `<pre class="language-ino">${program}</pre>`;

test('a program is coloured when it is seen, and copied to the letter', async () => {
  // A hundred paragraphs push the program out of sight, so it has to appear without inks at first.
  const { screen, device, cues } = await openDescription(
    `${'<p>متن</p>'.repeat(100)}${block}<p>پس از آن</p>`,
  );
  const area = screen.getByRole('region', { name: 'کد Arduino' });
  await expect.element(area).toBeInTheDocument();
  expect(area.element().querySelector('[data-ink]')).toBeNull();
  area.element().scrollIntoView();
  // The highlighter is loaded only after the scrolling, so its first ink has to be waited for.
  await expect.poll(() => area.element().querySelector('[data-ink]')?.textContent).toBe('void');
  // The coloured runs, put together, must still be the program letter by letter.
  expect(area.element().textContent).toBe(program);
  await screen.getByRole('button', { name: 'کپی همه' }).click();
  await expect.element(screen.getByText('همه کد کپی شد.')).toBeVisible();
  // The one cue is given when the task begins; the finished copy adds none to this list.
  expect([device.clipboard, cues]).toEqual([program, ['select']]);
});

test('what the clipboard refuses is marked to be copied by hand', async () => {
  const { screen, device } = await openDescription(block);
  device.refusesClipboard = true;
  await screen.getByRole('button', { name: 'کپی همه' }).click();
  await screen.getByRole('button', { name: 'انتخاب کد' }).click();
  // Trimmed on both sides, so that the closing line break of the program does not matter.
  await expect.poll(() => getSelection()?.toString().trim()).toBe(program.trim());
  await expect.element(screen.getByRole('region', { name: 'کد Arduino' })).toHaveFocus();
});

test('one thing is done with a program at a time, and nothing is told once another one stands there', async () => {
  const { screen, device, write } = await openDescription(block);
  let refuse: (error: Error) => void = nothing;
  // Each share puts its own `reject` into `refuse`. The first call below therefore ends the share
  // of the former program, and the second that of the new one.
  device.share = () => new Promise((_, reject) => (refuse = reject));
  const share = screen.getByRole('button', { name: 'اشتراک کد' });
  await share.click();
  await expect.element(screen.getByLabelText('در حال آماده‌سازی اشتراک کد')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'کپی همه' })).toBeDisabled();
  // Another program is another view with its own state, so its button is free although the first
  // share still hangs.
  write('<pre>other</pre>');
  await expect.element(share).toBeEnabled();
  refuse(new Error('No share sheet'));
  await share.click();
  refuse(new Error('No share sheet'));
  await expect.element(screen.getByText('اشتراک مستقیم در دسترس نیست.')).toBeVisible();
  // One toast and not two: the first refusal came when the view that had asked was gone, and was
  // kept quiet.
  expect(screen.getByText('اشتراک مستقیم در دسترس نیست.').elements()).toHaveLength(1);
  // The toast's action has the same name as the button of the program, so one of them has to be
  // picked.
  await screen.getByRole('button', { name: 'کپی همه' }).last().click();
  await expect.poll(() => device.clipboard).toBe('other');
});

test('a link is opened by a touch and from its menu; the shopper hears when that fails', async () => {
  const opened: string[] = [];
  const { screen } = await openDescription('<p>در <a href="/shop/">فروشگاه</a> ببینید.</p>', async (url) => {
    opened.push(url);
    // The first opening, by touch, succeeds; the second, from the menu, fails and brings the
    // toast.
    if (opened.length === 2) throw new Error('No way');
  });
  const link = screen.getByRole('button', { name: 'فروشگاه' });
  await link.click();
  await link.click({ button: 'right' });
  await expect.element(screen.getByRole('menuitem', { name: 'اشتراک پیوند' })).toBeVisible();
  await screen.getByRole('menuitem', { name: 'باز کردن پیوند' }).click();
  await expect.element(screen.getByText('باز کردن پیوند انجام نشد.')).toBeVisible();
  // Without a `baseUri` the relative address is resolved against the shop's host.
  expect(opened).toEqual(['https://zelvora.example/shop/', 'https://zelvora.example/shop/']);
});

test('a list counts on from its start in Persian, and a wide table moves by itself', async () => {
  const { screen } = await openDescription(
    '<ol start="9"><li>یک</li><li>دو</li></ol><table><caption>پایه‌ها</caption><tr><th>الف</th><td>ب</td><td>پ</td></tr></table>',
  );
  const items = screen.getByRole('listitem');
  // The list starts at 9, so the second item is 10. Marker and words are separate elements, with
  // no space between them in the text.
  await expect.element(items.last()).toHaveTextContent('۱۰.دو');
  const frame = screen.getByRole('group', { name: 'پایه‌ها' }).element();
  // Three columns of at least 145 pixels make 435, which is more than the frame has room for, so
  // the frame scrolls.
  expect([frame.scrollWidth, frame.scrollWidth > frame.clientWidth]).toEqual([3 * 145, true]);
});

test('the bullet stands beside the first line of a link', async () => {
  const name = 'برد آردوینو اونو با تراشهٔ DIP مدل UNO-R3 و کابل';
  const { screen } = await openDescription(`<ul><li><a href="/shop/">${name}</a></li></ul>`);
  // Gives the top of every line in an element. Several boxes in one line have the same rounded top
  // and count once.
  const linesOf = (element: Element) => {
    const range = document.createRange();
    range.selectNodeContents(element);
    return [...new Set([...range.getClientRects()].map(({ top }) => Math.round(top)))];
  };
  const link = screen.getByRole('button').element();
  const [first, ...others] = linesOf(link.lastElementChild ?? link);
  // The name has to wrap, or standing beside its first line would prove nothing.
  expect(others.length).toBeGreaterThan(0);
  expect(linesOf(screen.getByText('•').element())).toEqual([first]);
});

test('a long part number in a table does not run into the next column', async () => {
  const { screen } = await openDescription(
    '<table><tr><th>SN74LVC8T245PWRQ1AUTOMOTIVE</th><td>مبدل</td></tr></table>',
  );
  const part = screen.getByText(/^SN74/);
  await expect.element(part).toBeVisible();
  const cell = part.element().closest('th');
  // Equal widths mean that nothing sticks out of the cell, though the part number has no space to
  // break at.
  expect(cell?.scrollWidth).toBe(cell?.clientWidth);
});
