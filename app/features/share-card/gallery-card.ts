/*
 * Draws a product with one of its photos at fixed places on a canvas and returns the PNG's bytes.
 * Logos and fonts are loaded first; the painting then runs through without waiting. The painter
 * works from back to front, and parts whose data the product lacks are left out. Its methods share
 * one drawing context, so a font, color or line width set by one stays for the next unless it is
 * enclosed in `save` and `restore`.
 */
import { StateError } from '../../base/errors.ts';
import { textForm } from '../../base/json.ts';
import logo from '../../design/branding/zelvora.svg?raw';
import { zvTomanAmount } from '../../design/text/toman-amount.ts';
import { tomanSign } from '../../design/text/toman-sign.ts';
import type { Brightness } from '../../design/theme/theme.ts';
import type { Product } from '../../domain/product.ts';
import { type Box, ProductQrArtwork } from '../qr-codes/product-qr-artwork.ts';
import { productQrLink } from '../qr-codes/product-qr-link.ts';
import { qrIcon } from '../qr-codes/vector-picture.ts';
import { type CardTextOptions, cardFont, codeFont, drawCardText } from './card-text.ts';
import { type GalleryCardColors, galleryCardColors } from './gallery-card-colors.ts';

const cardWidth = 1080;
const cardHeight = 1200;

/** A picture with its own size, which an element on the page may not have. */
export interface CardPhoto {
  readonly image: CanvasImageSource;
  readonly width: number;
  readonly height: number;
}

interface Branding {
  readonly header: HTMLImageElement;
  readonly mark: HTMLImageElement;
}

/** The card of a product with one of its photos, as a PNG. Outside its round corners it is transparent. */
export async function renderGalleryCard(
  product: Product,
  photo: CardPhoto,
  brightness: Brightness,
): Promise<Uint8Array> {
  // The photo is drawn only after this wait, so the caller must keep it open until the returned
  // promise settles. The header's dark ink is replaced on a dark card; the mark keeps it, because
  // its badge is nearly white in both themes. `fontsFor` yields nothing and is awaited only so
  // that texts are measured in their real fonts.
  const [header, mark] = await Promise.all([
    brandImage(brightness === 'dark' ? logo.replace('#10233f', '#f5f5f7') : logo),
    brandImage(logo),
    fontsFor(product),
  ]);
  const canvas = document.createElement('canvas');
  canvas.width = cardWidth;
  canvas.height = cardHeight;
  try {
    const brush = canvas.getContext('2d');
    if (!brush) throw new StateError('Cannot draw the card.');
    new CardPainter(brush, product, brightness).paint(photo, { header, mark });
    const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
    if (!png) throw new StateError('Cannot encode the card.');
    return new Uint8Array(await png.arrayBuffer());
  } finally {
    canvas.width = 0; // lets go of the pixels
  }
}

/** What the logo fills of its drawing. */
const logoBox = { x: 2, y: 8, width: 241, height: 86 };

async function brandImage(source: string): Promise<HTMLImageElement> {
  const { x, y, width, height } = logoBox;
  // The new `viewBox` crops the drawing's empty margin. The explicit size gives the image 241 × 86
  // as its own width and height, from which `contained` and `_watermark` take its proportions.
  const size = `viewBox="${x} ${y} ${width} ${height}" width="${width}" height="${height}"`;
  const image = new Image();
  // The encoding is necessary: a bare `#` of a color would end the data URL and begin a fragment.
  image.src = `data:image/svg+xml,${encodeURIComponent(source.replace(/viewBox="[^"]*"/, size))}`;
  await image.decode();
  return image;
}

/** A canvas does not wait for its fonts. */
async function fontsFor({ name }: Product): Promise<void> {
  // The browser loads only those font files whose character range covers the given text, so the
  // product's name has to be part of it. The size of 20 below does not affect which files are
  // loaded.
  const letters = `${name} کد کالا 0123456789۰۱۲`;
  const fonts = [true, false].flatMap((bold) => [
    cardFont(20, { bold }),
    cardFont(20, { bold, family: codeFont }),
  ]);
  await Promise.all(fonts.map((font) => document.fonts.load(font, letters)));
}

/** A box by its edges, as the card's plan names them. */
function edges(left: number, top: number, right: number, bottom: number): Box {
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The largest place in a box that a picture fills without being cut. */
function contained(image: { readonly width: number; readonly height: number }, box: Box): Box {
  // The smaller ratio wins, and small pictures are enlarged too. A photo of 600 × 1200 in the box
  // of 862 × 574 gets the scale 574 / 1200, becomes 287 × 574, and is centered at x 396.5.
  const scale = Math.min(box.width / image.width, box.height / image.height);
  const width = image.width * scale;
  const height = image.height * scale;
  return { x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height };
}

class CardPainter {
  private readonly _brush: CanvasRenderingContext2D;
  private readonly _product: Product;
  private readonly _isDark: boolean;
  private readonly _colors: GalleryCardColors;

  constructor(brush: CanvasRenderingContext2D, product: Product, brightness: Brightness) {
    this._brush = brush;
    this._product = product;
    this._isDark = brightness === 'dark';
    this._colors = galleryCardColors[brightness];
    brush.imageSmoothingQuality = 'medium';
  }

  paint(photo: CardPhoto, { header, mark }: Branding): void {
    const brush = this._brush;
    const { background, panel, outline, well, text } = this._colors;
    brush.beginPath();
    brush.roundRect(18, 18, cardWidth - 36, cardHeight - 36, 38);
    // This clip is never undone, so it keeps everything painted later inside the round corners.
    // Clips set further down are intersected with it and end at their own `restore`.
    brush.clip();
    brush.fillStyle = background;
    brush.fillRect(0, 0, cardWidth, cardHeight);
    // At its full width of 240 the photo's panel would cut its letters.
    this._image(header, edges(822, 29, 1024, 101));
    this._code();
    this._box(edges(55, 112, 1025, 730), 28, well, outline);
    // Must follow the well's box, which would otherwise cover the photo.
    this._photo(photo, mark);
    this._text(this._product.name, edges(70, 748, 1002, 862), 48, text, {
      bold: true,
      maxLines: 2,
      mixed: true,
    });
    // This panel lies beneath the condition, stock, price and link, so it has to be filled before
    // them.
    this._box(edges(55, 880, 1025, 1146), 25, panel, outline);
    const { condition } = this._product;
    if (condition)
      this._text(condition.label, edges(320, 906, 805, 956), 24, this._colors.accent, { bold: true });
    this._stock();
    this._price();
    this._link();
  }

  private _code(): void {
    const sku = this._product.sku.trim();
    // Without an SKU not even the empty frame is drawn.
    if (sku === '') return;
    const brush = this._brush;
    const { panel, outline, accent, text, secondaryText } = this._colors;
    this._box(edges(55, 24, 376, 92), 18, panel, outline);
    brush.strokeStyle = accent;
    brush.lineWidth = 2;
    brush.lineCap = 'round';
    brush.beginPath();
    // Six upright strokes form a small barcode, 17 and 24 pixels high in turn and centered on y
    // 58, the middle of the frame from 24 to 92.
    for (const [place, x] of [76, 80, 85, 91, 94, 100].entries()) {
      const half = (place % 2 === 0 ? 17 : 24) / 2;
      brush.moveTo(x, 58 - half);
      brush.lineTo(x, 58 + half);
    }
    brush.stroke();
    this._text('کد کالا', edges(118, 27, 332, 54), 20, secondaryText, { rightToLeft: false });
    this._text(sku, edges(118, 51, 356, 88), 25, text, { bold: true, rightToLeft: false });
  }

  private _photo(photo: CardPhoto, mark: HTMLImageElement): void {
    const brush = this._brush;
    const place = contained(photo, edges(109, 134, 971, 708));
    this._image(photo.image, place);
    // Limits the watermark and the badge to the photo itself, so that neither spills into the well
    // beside a narrow photo.
    brush.save();
    brush.beginPath();
    brush.rect(place.x, place.y, place.width, place.height);
    brush.clip();
    this._watermark(mark, place);
    // Measured from the photo's lower right corner, not the well's, so the badge moves with the
    // photo's shape.
    const corner = { x: place.x + place.width - 139, y: place.y + place.height - 49, width: 112, height: 36 };
    const badge = contained(mark, corner);
    brush.fillStyle = 'rgb(255 255 255 / 94.9%)';
    brush.beginPath();
    brush.roundRect(badge.x - 8, badge.y - 8, badge.width + 16, badge.height + 16, 11);
    brush.fill();
    this._image(mark, badge);
    brush.restore();
  }

  /** The shop's mark, faintly and aslant all over the photo. */
  private _watermark(mark: HTMLImageElement, place: Box): void {
    const brush = this._brush;
    const width = 198;
    const height = (width * mark.height) / mark.width;
    // Rows and columns begin before the photo's edges so that slanted marks also reach its
    // borders; the clip set in `_photo` cuts what sticks out.
    for (let y = place.y - 28; y < place.y + place.height; y += 132) {
      // Moves every other row sideways. A step of 132 changes the quotient by exactly one, so the
      // rows alternate wherever they begin: for y 177.5, 309.5 and 441.5 it is 1, 2 and 3, giving
      // shifts of 105, 0 and 105.
      const shift = Math.abs(Math.floor(y / 132) % 2) === 1 ? 105 : 0;
      for (let x = place.x - 80; x < place.x + place.width; x += 291) {
        // Saved for each mark, since the translation and rotation would otherwise add up from one
        // to the next.
        brush.save();
        brush.globalAlpha = 0x24 / 0xff;
        brush.translate(x + shift, y + 40);
        brush.rotate((-29 * Math.PI) / 180);
        brush.drawImage(mark, 0, 0, width, height);
        brush.restore();
      }
    }
  }

  private _stock(): void {
    const { json, inStock } = this._product;
    const status = textForm(json.stock_status);
    // Either source is enough: a real boolean, or one of the three known status words. With
    // neither, no badge is drawn rather than one that claims a state.
    const isKnown =
      typeof json.is_in_stock === 'boolean' || ['instock', 'outofstock', 'onbackorder'].includes(status);
    if (!isKnown) return;
    const isOnOrder = status === 'onbackorder';
    const isThere = inStock && !isOnOrder;
    // The colors follow `inStock` alone, while the label puts a back order first. A product on
    // back order can therefore have either pair of colors, but has no check mark.
    const { fill, text } = inStock ? this._colors.inStock : this._colors.outOfStock;
    this._box(edges(827, 906, 994, 956), 25, fill);
    if (isThere) this._check(text, fill);
    const label = isOnOrder ? 'قابل سفارش' : inStock ? 'موجود' : 'ناموجود';
    // The text is aligned to the right edge. Ending at 931 leaves room for the check's disc, which
    // spans 941 to 963.
    this._text(label, edges(835, 906, isThere ? 931 : 972, 956), 24, text, { bold: true });
  }

  private _check(ground: string, line: string): void {
    const brush = this._brush;
    brush.fillStyle = ground;
    brush.beginPath();
    brush.arc(952, 931, 11, 0, 2 * Math.PI);
    brush.fill();
    brush.strokeStyle = line;
    brush.lineWidth = 2.8;
    brush.lineCap = 'round';
    brush.lineJoin = 'round';
    brush.beginPath();
    brush.moveTo(946.5, 931);
    brush.lineTo(950.5, 935);
    brush.lineTo(957.5, 927);
    brush.stroke();
  }

  private _price(): void {
    const { inStock, price, currency, formattedPrice, json } = this._product;
    // Returning here also drops the date, which would mean nothing without a price.
    if (!inStock || price === undefined || currency === '') return;
    const { text, secondaryText } = this._colors;
    const amount = zvTomanAmount(formattedPrice, currency);
    const place = edges(548, 962, 993, 1031);
    // Where no toman amount can be made of it, the formatted price is written as it stands,
    // without the sign.
    if (amount === undefined) this._text(formattedPrice, place, 47, text, { bold: true });
    else this._tomans(amount, place);
    const date = typeof json.price_date === 'string' ? json.price_date.trim() : '';
    if (date !== '') this._text(`به‌روزرسانی قیمت  ${date}`, edges(544, 1070, 993, 1113), 23, secondaryText);
  }

  /** An amount with the sign of its currency behind it. */
  private _tomans(amount: string, { x, y, width, height }: Box): void {
    const brush = this._brush;
    // The sign is scaled to a height of 37, which is why half of that, 18.5, centers it below.
    const scale = 37 / tomanSign.height;
    const signWidth = tomanSign.width * scale;
    const room = width - signWidth - 10;
    this._text(amount, { x: x + signWidth + 10, y, width: room, height }, 47, this._colors.text, {
      bold: true,
    });
    // Set again because `drawCardText` may have ended at a smaller size. The width is measured at
    // the full 47.
    brush.font = cardFont(47, { bold: true });
    // The sign stands 10 pixels left of the amount. If the amount is wider than its room, the
    // limit makes `right` equal to `x + signWidth`, so the sign begins exactly at `x` and never
    // leaves the box.
    const right = x + width - Math.min(brush.measureText(amount).width, room) - 10;
    brush.save();
    brush.translate(right - signWidth, y + height / 2 - 18.5);
    brush.scale(scale, scale);
    brush.fillStyle = this._colors.text;
    brush.fill(new Path2D(tomanSign.path));
    brush.restore();
  }

  /** The code that leads to the product, and the same link for those who type it. */
  private _link(): void {
    const brush = this._brush;
    const { text, secondaryText } = this._colors;
    const link = productQrLink(this._product);
    const place = edges(72, 911, 284, 1123);
    brush.save();
    brush.beginPath();
    brush.roundRect(place.x, place.y, place.width, place.height, 12);
    brush.clip();
    new ProductQrArtwork(link.toString()).paint(brush, place, this._isDark, { logo: qrIcon });
    brush.restore();
    this._text('مشاهدهٔ کالا', edges(304, 978, 537, 1021), 29, text, { bold: true, rightToLeft: false });
    const address = link.host + link.path;
    brush.save();
    brush.font = cardFont(20, { family: codeFont });
    // Shrinks a long address to end at 993, the right edge of the price, and never enlarges a
    // short one. One measured at 1378 is drawn at half size. Scaling after the translation keeps
    // its left end at 304.
    const scale = Math.min(1, 689 / brush.measureText(address).width);
    brush.translate(304, 1050.5);
    brush.scale(scale, scale);
    brush.fillStyle = secondaryText;
    brush.textBaseline = 'middle';
    brush.textAlign = 'left';
    brush.direction = 'ltr';
    brush.fillText(address, 0, 0);
    brush.restore();
  }

  private _box({ x, y, width, height }: Box, radius: number, fill: string, outline?: string): void {
    const brush = this._brush;
    brush.beginPath();
    brush.roundRect(x, y, width, height, radius);
    brush.fillStyle = fill;
    brush.fill();
    // The stroke reuses the path just filled and, being 2 wide, lies half inside and half outside
    // the box's edge.
    if (outline === undefined) return;
    brush.strokeStyle = outline;
    brush.lineWidth = 2;
    brush.stroke();
  }

  private _image(image: CanvasImageSource, { x, y, width, height }: Box): void {
    this._brush.drawImage(image, x, y, width, height);
  }

  private _text(text: string, box: Box, size: number, color: string, options?: CardTextOptions): void {
    drawCardText(this._brush, text, box, size, color, options);
  }
}
