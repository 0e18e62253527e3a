/** `npm start`: the sample shop, the host and the page, until Ctrl-C. */
import { writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { startApplication } from './application.ts';
import { defaultFolder } from './default-folder.ts';
import { notificationsPage, widgetsPage } from './host-server.ts';
import { openingNotice } from './notices.ts';
import { canShowWindows, openOutside } from './open-outside.ts';
import { fail, readOptions } from './read-options.ts';

const { values } = readOptions('npm start -- [--port N] [--data FOLDER] [--no-open] [--real-shop]', {
  allowNegative: true,
  options: {
    port: { type: 'string' },
    data: { type: 'string', default: defaultFolder },
    /** A page beside the application's own. */
    page: { type: 'string' },
    open: { type: 'boolean', default: true },
    built: { type: 'boolean', default: false },
    'real-shop': { type: 'boolean', default: false },
  },
});
const port = values.port === undefined ? undefined : Number(values.port);
if (port !== undefined && !(port >= 0 && port < 65_536)) fail(`${values.port} is no port`);

try {
  const application = await startApplication({
    ...(port !== undefined && { port }),
    folder: values.data,
    built: values.built,
    realShop: values['real-shop'],
    showMessage: console.log,
  });
  const end = () => void application.close().finally(() => process.exit());
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, end);
  if (process.env.npm_lifecycle_event) endWithParent(end);

  const address = application.address(values.page && `${values.page}.html`);
  console.log(address);
  if (application.shopAddress)
    console.log(`The sample shop's accounts and switches: ${application.shopAddress}`);
  console.log(`The phone's notifications: ${application.address(notificationsPage)}`);
  console.log(`Its home screen: ${application.address(widgetsPage)}`);
  if (values.open && canShowWindows()) openWindow(address, values.data);
  console.log('Ready. Ctrl-C ends it.');
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  fail(code === 'EADDRINUSE' ? `Port ${port} is taken: choose another, or leave it out` : message);
}

/** Through a file that leads to the address: what a program is started with, everybody on this machine can read. */
function openWindow(address: string, folder: string): void {
  const file = resolve(folder, 'open.html');
  try {
    writeFileSync(file, openingNotice(address), { mode: 0o600 });
    openOutside(pathToFileURL(file).href);
  } catch (error) {
    console.error('No window was opened:', (error as Error).message); // a full disk, for one
  }
}

/** npm that is told to end takes only its shell along, which tells nothing on. */
function endWithParent(end: () => void): void {
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    end();
  }, 500);
}
