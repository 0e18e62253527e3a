/** Sends the running host what a phone would send by itself: `npm run host -- help`. */
import { parseArgs } from 'node:util';
import { defaultFolder } from './default-folder.ts';
import { readRunningHost, sendCommand } from './running-host.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { data: { type: 'string', default: defaultFolder } },
});
const running = readRunningHost(values.data);
if (running) {
  try {
    const answer = await sendCommand(running, positionals);
    if (answer) console.log(answer);
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
} else {
  console.error(`No host runs with its data in ${values.data}: start it with "npm start"`);
  process.exitCode = 1;
}
