/** The picture `width` pixels wide; fails for bytes that are none. */
export function shrinkPicture(bytes: Uint8Array, width: number): Promise<ImageBitmap> {
  const file = new Blob([bytes as Uint8Array<ArrayBuffer>]);
  return createImageBitmap(file, { resizeWidth: width, resizeQuality: 'medium' });
}
