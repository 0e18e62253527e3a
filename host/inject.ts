/** Sends the running host what a phone would send by itself: `npm run host -- help`. */
import { listCommands } from './commands.ts';
import { defaultFolder } from './default-folder.ts';
import { fail, readOptions } from './read-options.ts';
import { readRunningHost, sendCommand } from './running-host.ts';

const { values, positionals } = readOptions(
  'npm run host -- [--data FOLDER] COMMAND; "help" lists the commands',
  {
    allowPositionals: true,
    options: { data: { type: 'string', default: defaultFolder } },
  },
);
const nobody = `No host runs with its data in ${values.data}: start it with "npm start"`;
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
    if (error instanceof TypeError) fail(nobody);
    else fail(error instanceof Error ? error.message : String(error));
  }
} else {
  fail(nobody);
}
