import type { Locator, Page } from 'playwright-core';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { answerCommand } from '../../host/commands.ts';
import type { Host } from '../../host/host.ts';
import { settleJumps } from './jumps.ts';
import type { Sight } from './sights.ts';

/** One that has just come takes no press from who can't have read it, where it orders, pays or saves. */
const readingMs = 600;

type Role = 'button' | 'listitem' | 'heading' | 'textbox' | 'checkbox';

/** A person with the phone in the hand, who knows only what is on the screen. */
export class Walker {
  readonly page: Page;
  readonly host: Host;
  /** Takes a picture of the screen, as soon as it shows what the picture is named after. */
  readonly shoot: (name: Sight) => Promise<void>;
  /** What was done and heard, for whoever reads it afterwards. */
  readonly story: string[] = [];
  /** Why much may move now; nothing while all is to stay where it is. */
  reasonToMove: string | undefined;
  private readonly _shop: string | undefined;

  /** `shop` is the address of the sample shop's back room. */
  constructor(page: Page, host: Host, shoot: (name: Sight) => Promise<void>, shop?: string) {
    this.page = page;
    this.host = host;
    this.shoot = shoot;
    this._shop = shop;
  }

  /** The shop does something of itself, such as going on with an order. */
  async shopDoes(what: string, how: JsonObject): Promise<void> {
    const headers = { 'Content-Type': 'application/json' };
    const answer = await fetch(`${this._shop}/${what}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(how),
    });
    if (!answer.ok) throw new Error(`The shop refuses ${what}: ${await answer.text()}`);
  }

  seen(role: Role, name?: string | RegExp): Locator {
    return this.page.getByRole(role, name === undefined ? {} : { name }).filter({ visible: true });
  }

  /** Long enough for a page to open and for its pictures to come. */
  async rest(ms = 1200): Promise<void> {
    await this.page.waitForTimeout(ms);
  }

  /** Of several buttons with this name the first; a text stands for the whole name. */
  async press(name: string | RegExp, ms?: number): Promise<void> {
    const whole = typeof name === 'string' ? { name, exact: true } : { name };
    const button = this.page.getByRole('button', whole).filter({ visible: true }).first();
    if (!(await button.isVisible())) {
      await button.waitFor();
      await this.rest(readingMs);
    }
    await button.tap();
    await this.rest(ms);
  }

  async open(name: string | RegExp, picture: Sight, ms?: number): Promise<void> {
    await this.press(name, ms);
    await this.shoot(picture);
  }

  /** Takes steps in which much moves because it is meant to. */
  async whileMoving(reason: string, steps: () => Promise<void>): Promise<void> {
    this.reasonToMove = reason;
    await steps();
    await settleJumps(this.page);
    this.reasonToMove = undefined;
  }

  async back(pages = 1): Promise<void> {
    for (let page = 0; page < pages; page++) {
      await this.host.device.back();
      await this.rest(500);
    }
  }

  async tab(name: string): Promise<void> {
    await this.page.getByRole('navigation').getByText(name, { exact: true }).tap();
  }

  async follow(page: string): Promise<void> {
    await answerCommand(this.host, ['link', `https://${buildSettings.webAppHost}/${page}`]);
    await this.rest();
  }

  /** Past the welcome, into the store. */
  async enter(): Promise<void> {
    await this.seen('button', 'رد کردن').tap();
    await this.page.getByRole('navigation').waitFor();
    await this.seen('heading', 'دسته‌بندی محصولات').waitFor({ state: 'attached' });
  }

  /** The code comes in a message that the phone reads by itself. */
  async signIn(phone: string, name: string, picture?: Sight): Promise<void> {
    await this.tab('حساب من');
    await this.press('ورود به حساب کاربری', 0);
    await this.page.getByLabel('شماره همراه').fill(phone);
    await this.rest(500);
    if (picture) await this.shoot(picture);
    await this.press('دریافت کد ورود', 0);
    await this.greeted(name);
  }

  /** Signed in, and the message that says so has gone. */
  async greeted(name: string): Promise<void> {
    await this.page.getByText(`سلام، ${name}`).waitFor();
    await this.rest(5000);
  }

  async search(words: string): Promise<void> {
    await this.page.locator('input[type=search]:not([readonly])').filter({ visible: true }).fill(words);
  }

  /** Finds a product by its part number. */
  async openProduct(part: string): Promise<void> {
    await this.tab('جستجو');
    await this.search(part);
    await this.seen('listitem')
      .filter({ hasText: part })
      .first()
      .tap({ position: { x: 60, y: 60 } });
  }

  /** Reads on until something stands in the page that comes only when its place does. */
  async scrollTo(place: Locator, block: 'start' | 'center' = 'start'): Promise<void> {
    const { width, height } = this.page.viewportSize() ?? { width: 360, height: 780 };
    await this.page.mouse.move(width / 2, height / 2);
    for (let turns = 0; (await place.count()) === 0 && turns < 100; turns++) {
      await this.page.mouse.wheel(0, 600);
      await this.rest(200);
    }
    await place.evaluate((element, block) => element.scrollIntoView({ block }), block);
    await this.rest(1000);
  }
}
