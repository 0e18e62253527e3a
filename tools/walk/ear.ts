import type { CDPSession, Page } from 'playwright-core';

/**
 * Writes down what a screen reader says by itself, in the words of the browser's accessibility tree: what is news on the
 * page, and the name of what gets the focus.
 */
export class Ear {
  readonly heard: string[] = [];
  private readonly _browser: CDPSession;
  private _last: Promise<unknown> = Promise.resolve();

  private constructor(browser: CDPSession) {
    this._browser = browser;
  }

  static async at(page: Page): Promise<Ear> {
    const ear = new Ear(await page.context().newCDPSession(page));
    await page.exposeFunction('tellNews', (words: string) => ear._add(async () => `« ${words} »`));
    await page.exposeFunction('tellFocus', (index: number) => ear._add(() => ear._focusAt(index)));
    await page.addInitScript(listen);
    await page.evaluate(listen);
    return ear;
  }

  /** In the order in which it happened. */
  private _add(told: () => Promise<string>): void {
    this._last = this._last.then(told).then(
      (line) => this.heard.push(line),
      () => undefined, // it is gone again
    );
  }

  private async _focusAt(index: number): Promise<string> {
    const expression = `earFocus[${index}]`;
    const { result } = await this._browser.send('Runtime.evaluate', { expression });
    const { nodes } = await this._browser.send('Accessibility.getPartialAXTree', {
      objectId: result.objectId ?? '',
      fetchRelatives: false,
    });
    return `→ ${nodes[0]?.role?.value}: ${nodes[0]?.name?.value ?? ''}`;
  }
}

/** Runs in the page. */
function listen(): void {
  globalThis.earFocus = [];
  addEventListener('focusin', ({ target }) => {
    if (target instanceof Element) void tellFocus(earFocus.push(target) - 1);
  });

  const places = '[role=status], [role=alert], [aria-live]:not([aria-live=off])';
  const wordsIn = (place: Element): string => {
    const texts = document.createTreeWalker(place, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
      node instanceof Element &&
      (node.ariaHidden === 'true' || !node.checkVisibility({ visibilityProperty: true }))
        ? NodeFilter.FILTER_REJECT
        : node instanceof Element
          ? NodeFilter.FILTER_SKIP
          : NodeFilter.FILTER_ACCEPT,
    );
    let words = '';
    while (texts.nextNode()) words += texts.currentNode.nodeValue;
    return words.trim();
  };
  const isSilent = (place: Element) =>
    place.ariaLive === 'off' || place.closest('[aria-hidden=true], [inert]');
  let changed = new Set<Element>();
  // What changes twice within a frame is said once.
  const tell = () => {
    const news = changed;
    changed = new Set();
    for (const part of news) {
      const words = isSilent(part) ? '' : wordsIn(part);
      if (words) void tellNews(words);
    }
  };
  new MutationObserver((changes) => {
    const isUnderWay = changed.size > 0;
    for (const { target, addedNodes } of changes) {
      // What goes away is no news, and a place that comes with its words goes unheard by many, unless it warns.
      const around = target instanceof Element ? target : target.parentElement;
      const place = around?.closest(places);
      for (const node of target instanceof Text ? [target] : addedNodes) {
        const part = node instanceof Element ? node : around;
        if (place && part) changed.add(place.matches('[role]') ? place : part);
        if (!(node instanceof Element)) continue;
        for (const warning of [node, ...node.querySelectorAll('[role=alert]')])
          if (warning.matches('[role=alert]')) changed.add(warning);
      }
    }
    if (!isUnderWay && changed.size > 0) requestAnimationFrame(tell);
  }).observe(document, { subtree: true, childList: true, characterData: true });
}

declare global {
  var earFocus: Element[];
  var tellFocus: (index: number) => Promise<void>;
  var tellNews: (words: string) => Promise<void>;
}
