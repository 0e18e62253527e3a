import type { Locator, Page } from 'playwright-core';
import { Ear } from './ear.ts';

/** Nothing that is told takes longer, on a busy machine either. */
const patienceMs = 30_000;
/** Whatever would be said twice has been by then. */
const restMs = 700;

type Role = 'button' | 'textbox' | 'searchbox' | 'checkbox' | 'radio';
type Name = string | RegExp;

/** What must be heard after a deed. A part of a line is enough; news, such as «حذف شد», are heard once. */
interface Told {
  readonly told?: readonly string[];
}

/** The hands and ears of somebody who sees no screen. What was done and heard becomes a story. */
export class Keys {
  readonly page: Page;
  private readonly _ear: Ear;
  private readonly _story: string[];

  private constructor(page: Page, ear: Ear, story: string[]) {
    this.page = page;
    this._ear = ear;
    this._story = story;
  }

  static async at(page: Page, story: string[]): Promise<Keys> {
    return new Keys(page, await Ear.at(page), story);
  }

  async press(role: Role, name: Name, told: Told = {}): Promise<void> {
    const key = role === 'button' ? 'Enter' : 'Space';
    await this._reach(role, name);
    await this.hear(`${key} on ${nameOf(name)}`, told, () => this.page.keyboard.press(key));
  }

  async write(role: Role, name: Name, text: string, told: Told = {}): Promise<void> {
    await this._reach(role, name);
    await this.hear(`«${text}» into ${nameOf(name)}`, told, async () => {
      await this.page.keyboard.press('ControlOrMeta+a');
      await this.page.keyboard.insertText(text); // whole, as from a reader's own keyboard
    });
  }

  /** To one of the tabs at the foot of the screen. */
  async tab(name: string, told: Told = {}): Promise<void> {
    await this.page.keyboard.press('F6');
    await this.press('button', new RegExp(`^${name}`), told);
  }

  /** Whoever goes by keys may look, too. */
  async see(thing: Locator, name: Name): Promise<void> {
    if (!(await thing.evaluate(isInSight))) throw new Error(`${nameOf(name)} is out of sight`);
  }

  /** Waits until all is heard that is to be told of `deed`. */
  async hear(deed: string, { told = [] }: Told, act: () => Promise<unknown>): Promise<void> {
    const { heard } = this._ear;
    const from = heard.length;
    await act();
    const isTold = (part: string) => heard.slice(from).some((line) => line.includes(part));
    const end = performance.now() + patienceMs;
    while (!told.every(isTold) && performance.now() < end) await this.page.waitForTimeout(50);
    await this.page.waitForTimeout(restMs);
    const lines = heard.slice(from);
    this._story.push(deed, ...lines.map((line) => `    ${line}`));
    const fail = (what: string) => {
      throw new Error([`After ${deed} ${what}. Heard was:`, ...lines].join('\n    '));
    };
    for (const part of told) {
      const times = lines.filter((line) => line.includes(part)).length;
      if (times === 0) fail(`nobody has heard ${part}`);
      if (times > 1 && part.startsWith('«')) fail(`${part} was said ${times} times`);
    }
  }

  /** Goes on from control to control until the wanted one has the focus. */
  private async _reach(role: Role, name: Name): Promise<void> {
    const wanted = this.page.getByRole(role, typeof name === 'string' ? { name, exact: true } : { name });
    const end = performance.now() + patienceMs;
    while (!(await hasFocus(wanted))) {
      if (performance.now() > end) throw new Error(`No keys lead to ${nameOf(name)}`);
      await this.page.keyboard.press('Tab');
    }
    // Those on the way are no news.
    await this.page.waitForTimeout(restMs);
    await this.see(this.page.locator(':focus'), name);
  }
}

const nameOf = (name: Name) => (typeof name === 'string' ? name : name.source);

function hasFocus(controls: Locator): Promise<boolean> {
  return controls.evaluateAll((all) => all.some((control) => control === document.activeElement));
}

/** Runs in the page: nothing lies over the middle of it but messages and the offer of order notices, which go again. */
function isInSight(thing: Element): boolean {
  const passing = '[data-key=zv-toast-surface], [aria-labelledby=first-cart-prompt]';
  const { x, y, width, height } = thing.getBoundingClientRect();
  const [top] = document
    .elementsFromPoint(x + width / 2, y + height / 2)
    .filter((other) => other.closest(passing)?.contains(thing) ?? true);
  const whole = thing.closest('label') ?? thing;
  return top !== undefined && (whole.contains(top) || top.contains(whole));
}
