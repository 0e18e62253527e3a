// Runs before every command, with whatever Node.js the machine has: installs what the lock file names, once.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';

const stamp = 'node_modules/.installed';
const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
/** Holds the number of the process that installs: two commands may be started at once. */
const turn = 'installing.pid';

function read(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}

function takeTurn() {
  try {
    writeFileSync(turn, `${process.pid}`, { flag: 'wx' });
    return true;
  } catch (error) {
    if (error.code !== 'EEXIST') throw error;
    return false;
  }
}

function isRunning(pid) {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}

function install() {
  console.log('Installing packages (only the first time)…');
  const run = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (run.status === 0) writeFileSync(stamp, wanted);
  return run.status ?? 1;
}

let hasWaited = false;
while (read(stamp) !== wanted && !process.exitCode) {
  if (takeTurn()) {
    // Another command may have installed everything just before.
    if (read(stamp) !== wanted) process.exitCode = install();
    rmSync(turn);
    continue;
  }
  const pid = Number(read(turn));
  // It was killed; in a container this process may have got its number.
  if (pid === process.pid || (pid && !isRunning(pid))) {
    rmSync(turn, { force: true });
    continue;
  }
  if (!hasWaited) console.log(`Another command installs the packages (${turn}): waiting for it…`);
  hasWaited = true;
  await new Promise((resolve) => setTimeout(resolve, 300));
}
