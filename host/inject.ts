/** Sends the running host what a phone would send by itself: `npm run host -- help`. */
import { parseArgs } from 'node:util';
import { listCommands } from './commands.ts';
import { defaultFolder } from './default-folder.ts';
import { readRunningHost, sendCommand } from './running-host.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { data: { type: 'string', default: defaultFolder } },
});
const [command = 'help'] = positionals;
const running = readRunningHost(values.data);
if (command === 'help') {
  console.log(listCommands());
} else if (running) {
  try {
    const answer = await sendCommand(running, positionals);
    if (answer) console.log(answer);
  } catch (error) {
    // A killed host leaves its note behind; then nobody answers there.
    if (error instanceof TypeError) fail();
    else fail(error instanceof Error ? error.message : String(error));
  }
} else {
  fail();
}

function fail(reason = `No host runs with its data in ${values.data}: start it with "npm start"`): void {
  console.error(reason);
  process.exitCode = 1;
}
