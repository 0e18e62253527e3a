/**
 * Fails when somebody else on this machine can silence the application or fill the memory: a crowd that has no key
 * comes to the doors of the host and of the sample shop, while a shopper searches. It takes the build that is there.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { chromium } from 'playwright-core';
import { buildSettings } from '../app/base/build-settings.ts';
import { Crowd } from '../host/crowd.testing.ts';
import { readRunningHost, sendCommand } from '../host/running-host.ts';
import { findChromium } from './chromium.ts';

const mostMegabytes = 300;
const data = mkdtempSync(join(tmpdir(), 'zelvora-crowd-'));
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  // The sample shop draws its photos when they are first wanted, which takes memory of its own.
  await shop(false);
  const megabytes = await shop(true);
  if (megabytes > mostMegabytes)
    throw new Error(`The crowd took the host to ${Math.round(megabytes)} MB; ${mostMegabytes} are allowed`);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  await browser.close();
  rmSync(data, { recursive: true, force: true });
}

/** Starts the application as a shopper does, and searches in it; gives the memory that the host has taken. */
async function shop(isCrowded: boolean): Promise<number> {
  const words = ['host/main.ts', '--built', '--no-open', '--port', '0', '--data', data];
  const host = spawn('node', words, { stdio: ['ignore', 'pipe', 'inherit'] });
  const ended = once(host, 'exit');
  let most = 0;
  const scale = setInterval(() => {
    const { stdout } = spawnSync('ps', ['-o', 'rss=', '-p', String(host.pid)], { encoding: 'utf8' });
    most = Math.max(most, Number(stdout) / 1000);
  }, 100);
  const window = await browser.newPage({ viewport: { width: 360, height: 780 } });
  try {
    const doors: string[] = [];
    for await (const line of createInterface(host.stdout)) {
      if (doors.push(/http:\S+/.exec(line)?.[0] ?? '') === 2) break;
    }
    host.stdout.resume();
    await window.goto(doors[0] ?? '');
    const welcome = window.getByRole('button', { name: 'رد کردن' });
    const navigation = window.getByRole('navigation');
    await welcome.or(navigation).first().waitFor();
    if (await welcome.isVisible()) await welcome.click();
    await navigation.waitFor();
    const running = readRunningHost(data);
    if (!running) throw new Error('The host has left no note');
    for (const [at, word] of ['esp32', 'stm32', 'nodemcu', 'lm2596'].entries()) {
      using _crowd = isCrowded ? new Crowd(Number(new URL(doors[at % 2] ?? '').port)) : undefined;
      await sendCommand(running, ['link', `https://${buildSettings.storeHost}/shop/?s=${word}`]);
      const found = window.getByRole('button', { name: new RegExp(word, 'i') }).filter({ visible: true });
      await found.first().waitFor();
      await window.waitForTimeout(1000);
    }
    return most;
  } finally {
    clearInterval(scale);
    await window.close();
    host.kill();
    await ended;
  }
}
