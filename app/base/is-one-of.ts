/** Whether a value is one of these names; one that it can never have does not compile. */
export function isOneOf<Name extends string>(value: Name, ...names: readonly NoInfer<Name>[]): boolean {
  return names.includes(value);
}
