/** Fails when an application that lies open and untouched costs its shopper data because the shop is busy. */
import { startBuiltApplication } from './bench/_built-application.ts';
import { UntouchedApplication } from './bench/_untouched-application.ts';

/** 2 MB an hour. */
const mostKilobytes = 33;

await using application = await startBuiltApplication({}, { products: 300 });
const untouched = await UntouchedApplication.open(application);
const kilobytes = (await untouched.costOf(1)) / 1000;
if (kilobytes > mostKilobytes) {
  const requests = [...application.line.traffic]
    .toSorted(([, a], [, b]) => b.received - a.received)
    .slice(0, 15)
    .map(([name, { requests, received }]) => `${requests} × ${name}: ${received} bytes`);
  console.error(
    `A minute in which nobody touched the application cost ${kilobytes.toFixed(1)} KB; ${mostKilobytes} are allowed. What was read:\n${requests.join('\n')}`,
  );
  process.exitCode = 1;
}
