import { ValueNotifier } from '../../../base/change-notifier.ts';
import { latinDigits } from '../../../base/digits.ts';
import { type JsonObject, type JsonValue, textForm } from '../../../base/json.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import type { AddressSection } from '../address-draft-controller.ts';
import { AddressField } from '../address-field.ts';

/** A field of the form. */
export interface ShownAddressField {
  /** A new one makes the control begin afresh. */
  readonly identity: string;
  readonly field: AddressField;
  readonly controller: ValueNotifier<string> | undefined;
}

interface FieldText {
  readonly section: AddressSection;
  readonly key: string;
  readonly controller: ValueNotifier<string>;
}

/** Text controllers of the form fields of both sections, kept while the other section is shown. */
export class ShownAddressFields {
  private readonly _texts = new Map<string, FieldText>();
  /** What stands in the fields with a choice, and how often it was changed by somebody else. */
  private readonly _choices = new Map<string, { readonly shown: string; readonly edition: number }>();

  /** The fields that the shop asks for in a section, with these values in them. */
  of(section: AddressSection, schema: unknown, values: JsonObject): readonly ShownAddressField[] {
    const country = textForm(values.country);
    return AddressField.listOf(schema, values).map((field) => {
      const { key } = field;
      if (field.options.length > 0) {
        const edition = this._editionOf(`${section}.${key}`, textForm(values[key]));
        const owner = key === 'country' ? '' : country;
        const identity = `${section}.${key}.options.${owner}.${edition}`;
        return { field, identity, controller: undefined };
      }
      const identity = `${section}.${field.identity}`;
      return { field, identity, controller: this._controllerOf(section, key, values[key]) };
    });
  }

  /** The shopper has chosen or typed this: the field shows it already. */
  changed(section: AddressSection, key: string, text: string): void {
    const name = `${section}.${key}`;
    const choice = this._choices.get(name);
    if (choice) this._choices.set(name, { ...choice, shown: text });
  }

  /** Brings the text fields in line with what the drafts hold. */
  follow(working: (section: AddressSection, key: string) => JsonValue | undefined): void {
    for (const { section, key, controller } of this._texts.values()) {
      const value = working(section, key);
      if (!isShown(key, controller.value, value)) controller.value = shownText(key, value);
    }
  }

  /** Rises when the field must be drawn anew to show its value. */
  private _editionOf(name: string, value: string): number {
    const known = this._choices.get(name) ?? { shown: value, edition: 0 };
    const choice = known.shown === value ? known : { shown: value, edition: known.edition + 1 };
    this._choices.set(name, choice);
    return choice.edition;
  }

  private _controllerOf(
    section: AddressSection,
    key: string,
    value: JsonValue | undefined,
  ): ValueNotifier<string> {
    const name = `${section}.${key}`;
    const known = this._texts.get(name);
    if (known) return known.controller;
    const controller = new ValueNotifier(shownText(key, value));
    this._texts.set(name, { section, key, controller });
    return controller;
  }
}

/** A field that the draft lacks, or lacks again, is empty. */
function shownText(key: string, value: JsonValue | undefined): string {
  const text = textForm(value);
  return key === 'phone' ? persianPhoneDisplay(text, { groupLandline: false }) : text;
}

/** A phone number stands there in other digits than it is stored in: that is no reason to write it anew. */
function isShown(key: string, shown: string, value: JsonValue | undefined): boolean {
  const text = shownText(key, value);
  return key === 'phone' ? latinDigits(shown) === latinDigits(text) : shown === text;
}
