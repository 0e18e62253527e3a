import { useState } from 'react';
import type { Product } from '../../domain/product.ts';
import type { ProductImage } from '../../domain/product-image.ts';
import { nextCardPhoto, type PhotoStageOf } from './card-photo.ts';
import { ZvImage } from './image.tsx';

export interface ZvProductCardImageProps {
  readonly product: Product;
  /** Without it, the stage that the product itself knows. */
  readonly photoStage?: PhotoStageOf | undefined;
  readonly maxWidth?: number | undefined;
  readonly maxHeight?: number | 'fill' | undefined;
  readonly radius: number | 'inherit';
  /** The sharp picture too, for large cards; it is protected. */
  readonly full?: boolean;
  /** Fills the card to its edges, also when there is no photo. */
  readonly cover?: boolean;
}

const ownStage: PhotoStageOf = (product, photo) => product.stageForPhoto(photo);

/** The photo of a product wherever that is shown as a card or a line. */
export function ZvProductCardImage({
  product,
  photoStage = ownStage,
  maxWidth,
  maxHeight,
  radius,
  full = false,
  cover = false,
}: ZvProductCardImageProps) {
  const choose = (photo: ProductImage | undefined) => ({ product, photo, stage: photoStage(product, photo) });
  const [chosen, setChosen] = useState(() => choose(product.cardImage));
  let shown = chosen;
  // A photo whose preparation has ended may give way too.
  if (shown.product !== product || shown.stage !== photoStage(product, shown.photo)) {
    shown = choose(nextCardPhoto(shown.photo, shown.product, product, photoStage));
    setChosen(shown);
  }
  const { photo, stage } = shown;
  return (
    <ZvImage
      url={photo?.thumbnailUrl}
      fullUrl={full ? photo?.url : undefined}
      extraUrls={photo && [photo.url, ...photo.renditionUrls]}
      width={maxWidth}
      height={maxHeight}
      fit={cover ? 'cover' : 'contain'}
      radius={radius}
      retentionKey={photo?.retentionKey(product.id)}
      photoStage={stage}
      compactStatus
      compactFeedback={(maxWidth ?? 90) < 90 || (typeof maxHeight === 'number' && maxHeight < 86)}
      placeholder={cover && !photo}
      gallery
      card
      protect={full}
    />
  );
}
