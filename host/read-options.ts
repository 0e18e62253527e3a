import { type ParseArgsConfig, parseArgs } from 'node:util';

/** What a program was started with. For `--help` and after a slip it says in one line what it takes, and ends. */
export function readOptions<Config extends ParseArgsConfig>(usage: string, config: Config) {
  if (process.argv.includes('--help')) {
    console.log(usage);
    process.exit();
  }
  try {
    return parseArgs(config);
  } catch (error) {
    // The rest of the sentence is about other programs.
    return fail(`${(error as Error).message.split('. ')[0]}: ${usage}`);
  }
}

/** Ends the program with the reason, and nothing of where in the code it was found. */
export function fail(reason: string): never {
  console.error(reason);
  process.exit(1);
}
