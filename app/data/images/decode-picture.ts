/** The picture, no wider than `width` and never enlarged; fails for bytes that are none. */
export async function decodePicture(bytes: Uint8Array, width: number | undefined): Promise<ImageBitmap> {
  const whole = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>]));
  if (width === undefined || whole.width <= width) return whole;
  const smaller = await createImageBitmap(whole, { resizeWidth: width, resizeQuality: 'medium' });
  whole.close();
  return smaller;
}
