import { isInteger, isJsonObject } from '../base/json.ts';

/** The banner at the top of the store. */
export class HomeHero {
  readonly title: string;
  readonly subtitle: string;
  readonly actionLabel: string;
  /** The product that the banner opens; without one it opens the catalog. */
  readonly productId: number | undefined;

  private constructor(title: string, subtitle: string, actionLabel: string, productId: number | undefined) {
    this.title = title;
    this.subtitle = subtitle;
    this.actionLabel = actionLabel;
    this.productId = productId;
  }

  /** Nothing unless all three texts are fit to be shown. */
  static fromJson(value: unknown): HomeHero | undefined {
    if (!isJsonObject(value) || value.action !== 'catalog') return undefined;
    const title = shownText(value.title, 100);
    const subtitle = shownText(value.subtitle, 240);
    const actionLabel = shownText(value.action_label, 48);
    if (title === undefined || subtitle === undefined || actionLabel === undefined) return undefined;
    const id = value.product_id;
    return new HomeHero(title, subtitle, actionLabel, isInteger(id) && id >= 1 ? id : undefined);
  }
}

/** Counts code points, spaces at the ends too. */
function shownText(value: unknown, longest: number): string | undefined {
  if (typeof value !== 'string' || /[<>\x00-\x1f]/.test(value)) return undefined;
  const text = value.trim();
  return text !== '' && [...value].length <= longest ? text : undefined;
}
