/** Whether an HTTP header can carry this text. */
export function fitsHeader(text: string): boolean {
  return !/[^\t\x20-\x7e\x80-\xff]/.test(text);
}
