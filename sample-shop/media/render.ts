import sharp, { type Sharp } from 'sharp';
import { frame, type Layers, size } from './photo-svg.ts';

export type PictureFormat = 'webp' | 'jpeg';

/** Renders a picture in one width. Several run side by side on sharp's own threads. */
export async function renderPicture(
  layers: Layers,
  width: number,
  format: PictureFormat = 'webp',
): Promise<Buffer> {
  const svg = frame(layers.background, layers.shadow ? await shadowOf(layers.thing) : '', layers.thing);
  const picture = vector(svg, width);
  return format === 'jpeg'
    ? picture.flatten({ background: '#fff' }).jpeg({ quality: 86 }).toBuffer()
    : picture.webp({ quality: 84, effort: 2 }).toBuffer();
}

/** The density makes the renderer draw at the wanted size instead of shrinking a large picture. */
function vector(svg: string, width: number): Sharp {
  return sharp(Buffer.from(svg), { density: (72 * width) / size }).resize(width, width);
}

/**
 * The thing in one dark colour, drawn tiny and stretched, which makes it soft: a blurring filter over
 * the full picture would take twenty times as long.
 */
async function shadowOf(thing: string): Promise<string> {
  const dark = thing.replace(/(fill|stroke)="#[0-9a-f]{3,6}"/g, '$1="#1c2b3a"');
  const png = await vector(frame(`<g opacity=".4">${dark}</g>`), 56)
    .png({ compressionLevel: 1 })
    .toBuffer();
  return `<image href="data:image/png;base64,${png.toString('base64')}" x="4" y="12" width="${size}" height="${size}"/>`;
}
