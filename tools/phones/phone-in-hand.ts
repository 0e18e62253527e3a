import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { type Browser, chromium, type Page } from 'playwright-core';
import { type Application, startApplication } from '../../host/application.ts';
import { answerCommand } from '../../host/commands.ts';
import { findChromium } from '../chromium.ts';

const readingMs = 600;

export interface PhoneOptions {
  /** Where each phone keeps its data, in a folder of its own name. */
  readonly data: string;
  /** Runs the sources instead of the build that is there. */
  readonly source: boolean;
  /** Where pictures of what the phones show are left. */
  readonly screens?: string | undefined;
}

/** A started application in the hand of somebody who sees its screen, beside others. */
export class PhoneInHand {
  readonly name: string;
  readonly page: Page;
  readonly application: Application;
  private readonly _screens: string | undefined;
  private _shots = 0;

  constructor(name: string, application: Application, page: Page, screens?: string) {
    this.name = name;
    this.application = application;
    this.page = page;
    this._screens = screens;
  }

  /** Starts the application and goes past its welcome. */
  static async start(name: string, browser: Browser, options: PhoneOptions): Promise<PhoneInHand> {
    const folder = join(options.data, name);
    const application = await startApplication({ port: 0, folder, built: !options.source });
    const context = await browser.newContext({
      viewport: { width: 360, height: 780 },
      deviceScaleFactor: 2,
      hasTouch: true,
      isMobile: true,
      locale: 'fa-IR',
    });
    const page = await context.newPage();
    await page.goto(application.address());
    await page.getByRole('button', { name: 'رد کردن' }).tap();
    await page.getByRole('navigation').waitFor();
    return new PhoneInHand(name, application, page, options.screens);
  }

  /** Nobody reads a button in less: one that has just come takes no press so soon. */
  async press(name: string | RegExp): Promise<void> {
    const button = this.page.getByRole('button', { name }).filter({ visible: true }).first();
    await button.waitFor();
    await this.page.waitForTimeout(readingMs);
    await button.tap();
  }

  /** Follows a link from outside. */
  async open(address: string): Promise<void> {
    await answerCommand(this.application.host, ['link', address]);
  }

  /** Waits for the page or dialog with this heading. */
  async sees(heading: string): Promise<void> {
    await this.page.getByRole('heading', { name: heading, exact: true }).filter({ visible: true }).waitFor();
    await this.shoot();
  }

  async shoot(name = String(++this._shots).padStart(2, '0')): Promise<void> {
    await this.page.waitForTimeout(500);
    if (this._screens) await this.page.screenshot({ path: join(this._screens, `${this.name}-${name}.png`) });
  }

  close(): Promise<void> {
    return this.application.close();
  }
}

/**
 * Plays a scene between several phones, which keep their data in `data`. The program ends with it, with a failure when
 * the scene had one; the options come from its command line.
 */
export async function playWithPhones(
  scene: (start: (name: string) => Promise<PhoneInHand>, data: string) => Promise<void>,
): Promise<never> {
  const { values } = parseArgs({
    options: { source: { type: 'boolean', default: false }, screens: { type: 'string' } },
  });
  if (values.screens) mkdirSync(values.screens, { recursive: true });
  const data = mkdtempSync(join(tmpdir(), 'zelvora-phones-'));
  const browser = await chromium.launch({ executablePath: findChromium() });
  const phones: PhoneInHand[] = [];
  const start = async (name: string) => {
    const phone = await PhoneInHand.start(name, browser, { data, ...values });
    phones.push(phone);
    return phone;
  };
  let hasFailed = false;
  try {
    await scene(start, data);
  } catch (error) {
    hasFailed = true;
    console.log(`✗ ${error instanceof Error ? error.message : error}`);
    for (const phone of phones) await phone.shoot('failed');
  } finally {
    await browser.close();
    for (const phone of phones) await phone.close();
    rmSync(data, { recursive: true, force: true });
  }
  process.exit(hasFailed ? 1 : 0);
}

export function expectSame(what: string, seen: string | null, meant: string | null): void {
  if (!meant || seen !== meant) throw new Error(`${what}: ${seen} instead of ${meant}`);
  console.log(`✓ ${what}`);
}
