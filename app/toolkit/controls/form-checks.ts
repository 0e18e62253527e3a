import { afterTask } from '../frames.ts';

/** Shows what is wrong with a field; true when nothing is. */
type FieldCheck = () => boolean;

/** The validation of a form: all fields are checked together before it is sent. */
export class FormChecks {
  /** Where the fields stand; the form itself sets it. */
  form: HTMLElement | null = null;
  private readonly _checks = new Set<FieldCheck>();

  /** Returns the function that takes the field out again. */
  add(check: FieldCheck): () => void {
    this._checks.add(check);
    return () => void this._checks.delete(check);
  }

  /** Whether all is well. Every field shows its fault, and the first of them gets the focus. */
  validate(): boolean {
    const isWell = [...this._checks].filter((check) => !check()).length === 0;
    // The field says its fault with the focus, so it has to be drawn by then.
    if (!isWell) afterTask(() => this.showFault());
    return isWell;
  }

  /**
   * Leads to the first field that shows a fault, whoever has found it, or to the `data-fault` that stands in place of a
   * field. False when there is none.
   */
  showFault(): boolean {
    const fault = this.form?.querySelector<HTMLElement>('[aria-invalid=true], [data-fault]');
    // Of several choices under one question the first one takes the focus.
    if (fault) lead(fault.querySelector<HTMLElement>('input') ?? fault);
    return Boolean(fault);
  }

  /** Leads to the field that stands in the `data-field` with this name. */
  showField(name: string): void {
    const places = [...(this.form?.querySelectorAll<HTMLElement>('[data-field]') ?? [])];
    const field = places.find(({ dataset }) => dataset.field === name);
    const control = field?.querySelector<HTMLElement>('input, textarea, button');
    if (control) lead(control);
  }
}

function lead(control: HTMLElement): void {
  control.scrollIntoView({ block: 'center' });
  // Whoever is there already hears it again.
  if (control === document.activeElement) control.blur();
  control.focus({ preventScroll: true });
}
