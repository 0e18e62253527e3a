export interface CheckedField {
  /** The control, or what holds it. */
  readonly element: HTMLElement | null;
  /** Shows what is wrong with the field; true when nothing is. */
  check(): boolean;
}

/** The fields of a form, checked together before it is sent. */
export class FormChecks {
  private readonly _fields = new Set<CheckedField>();

  /** Gives the way to take the field out again. */
  add(field: CheckedField): () => void {
    this._fields.add(field);
    return () => void this._fields.delete(field);
  }

  /** Whether all is well. Every field shows its fault, and the first of them comes into sight. */
  validate(): boolean {
    const faulty = [...this._fields].filter((field) => !field.check()).map(({ element }) => element);
    const first = faulty.reduce(
      (first, next) => (first && next && !isBefore(next, first) ? first : next),
      null,
    );
    if (first) show(first);
    return faulty.length === 0;
  }
}

function isBefore(a: HTMLElement, b: HTMLElement): boolean {
  return (b.compareDocumentPosition(a) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
}

function show(field: HTMLElement): void {
  field.scrollIntoView({ block: 'center' });
  const control = field.querySelector<HTMLElement>('input, textarea, button');
  (control ?? field).focus({ preventScroll: true });
}
