import type { JsonValue } from './json.ts';

/**
 * Parses a text from outside in which 5.0 is no whole number: such a number is given as the text that it is written
 * with. A browser that does not tell how numbers are written gives 5. Nothing when the text is not JSON.
 */
export function parseExactJson(text: string): JsonValue | undefined {
  const exact = (_: string, value: JsonValue, context?: { readonly source?: string }) => {
    const written = context?.source ?? '';
    return Number.isInteger(value) && /[.e]/i.test(written) ? written : value;
  };
  try {
    return JSON.parse(text, exact) as JsonValue;
  } catch {
    return undefined; // callers decide what broken text means
  }
}
