import { FormatError } from '../base/errors.ts';
import { intValue, type JsonObject, objectList, objectMap } from '../base/json.ts';
import { Uri } from '../base/uri.ts';
import { PinoutSection, type PinoutText, pinoutText, trimmedText } from './pinout-section.ts';

/** A node of the tree that sorts the sections. */
export interface PinoutGroup {
  readonly id: string;
  /** Empty at the top level. */
  readonly parentId: string;
  readonly name: PinoutText;
  readonly function: PinoutText;
}

const mostSections = 24;
const mostGroups = 48;
const mostPins = 1024;

/** The pin diagram of a board. A diagram with one fault is refused as a whole: a wrong pin can burn a board. */
export class BoardPinout {
  readonly productId: number;
  /** The product whose diagram this is; models may share one. */
  readonly sourceProductId: number;
  readonly groups: readonly PinoutGroup[];
  readonly sections: readonly PinoutSection[];
  readonly sourceLabel: string;
  readonly sourceUrl: Uri | undefined;

  private constructor(json: JsonObject, productId: number) {
    this.groups = objectList(json.groups).map((group) => ({
      id: trimmedText(group.id),
      parentId: trimmedText(group.parent_id),
      name: pinoutText(group.name),
      function: pinoutText(group.function),
    }));
    this.sections = objectList(json.sections).map((section) => new PinoutSection(section));
    const source = objectMap(json.source);
    this.sourceLabel = trimmedText(source.label);
    this.sourceUrl = secureAddress(trimmedText(source.url));
    this.productId = intValue(json.product_id);
    this.sourceProductId = intValue(json.source_product_id);

    const pins = this.sections.reduce((sum, section) => sum + section.pins.length, 0);
    const isKnown =
      intValue(json.schema_version) === 1 && this.productId === productId && this.sourceProductId > 0;
    const isFit =
      this.sections.length >= 1 &&
      this.sections.length <= mostSections &&
      this.groups.length <= mostGroups &&
      pins <= mostPins;
    if (!isKnown || !isFit) throw new FormatError('Invalid board pinout identity');
    this._checkTree();
  }

  /** Fails with a `FormatError` unless the whole diagram is sound and belongs to the product. */
  static fromJson(json: JsonObject, productId: number): BoardPinout {
    return new BoardPinout(json, productId);
  }

  private _checkTree(): void {
    const parents = new Map(this.groups.map((group) => [group.id, group.parentId]));
    const sectionIds = new Set(this.sections.map((section) => section.id));
    const isSound =
      parents.size === this.groups.length &&
      !parents.has('') &&
      sectionIds.size === this.sections.length &&
      this.sections.every((section) => section.groupId === '' || parents.has(section.groupId));
    if (!isSound) throw new FormatError('Invalid pinout groups or sections');
    for (const group of this.groups) {
      const chain = new Set([group.id]);
      for (let parent = group.parentId; parent !== ''; parent = parents.get(parent) ?? '') {
        if (!parents.has(parent) || chain.has(parent))
          throw new FormatError('Invalid pinout group hierarchy');
        chain.add(parent);
      }
    }
  }
}

function secureAddress(text: string): Uri | undefined {
  const uri = Uri.parse(text);
  const isSecure = uri?.scheme === 'https' && uri.host !== '' && uri.port === 443 && !uri.userInfo;
  return isSecure ? uri : undefined;
}
