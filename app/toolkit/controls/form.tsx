import { type KeyboardEvent, type ReactNode, use, useEffect, useEffectEvent, useState } from 'react';
import { FormContext } from './field-frame.tsx';
import type { FormChecks } from './form-checks.ts';

/** A form whose fields the phone fills in together, and `checks.validate()` checks together. */
export function Form({
  checks,
  className,
  children,
}: {
  checks: FormChecks;
  className?: string | undefined;
  children: ReactNode;
}) {
  return (
    <FormContext value={checks}>
      <form
        ref={(form) => {
          checks.form = form;
        }}
        noValidate
        className={className}
        onSubmit={(event) => event.preventDefault()}
        onKeyDown={goOn}
      >
        {children}
      </form>
    </FormContext>
  );
}

/** The validation error that a field shows: what its form has found, until it is mended. */
export function useFieldFault(validate: () => string | undefined): string | undefined {
  const checks = use(FormContext);
  const [wasFound, setFound] = useState(false);
  const fault = wasFound ? validate() : undefined;
  // Typing on never brings it back: only the next check does.
  if (wasFound && fault === undefined) setFound(false);
  const check = useEffectEvent(() => {
    const isWell = validate() === undefined;
    setFound(!isWell);
    return isWell;
  });
  useEffect(() => checks?.add(() => check()), [checks]);
  return fault;
}

/** Enter leads from a line to the next field, as the key on a phone's keyboard does. */
function goOn(event: KeyboardEvent<HTMLFormElement>): void {
  const { target, currentTarget: form } = event;
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
  if (!(target instanceof HTMLInputElement) || target.enterKeyHint !== 'next') return;
  event.preventDefault();
  const fields = [...form.querySelectorAll<HTMLElement>('input, textarea, [role=combobox]')];
  fields
    .slice(fields.indexOf(target) + 1)
    .find((field) => !field.matches(':disabled'))
    ?.focus();
}
