/** The picture, no wider than `width` and never enlarged; fails for bytes that are none. */
export async function decodePicture(bytes: Uint8Array, width: number | undefined): Promise<ImageBitmap> {
  const file = new Blob([bytes as Uint8Array<ArrayBuffer>]);
  const whole = await createImageBitmap(file);
  if (width === undefined || whole.width <= width) return whole;
  whole.close();
  // Decoded once more: shrinking the pixels at hand would hold up whoever asks.
  return createImageBitmap(file, { resizeWidth: width, resizeQuality: 'medium' });
}
