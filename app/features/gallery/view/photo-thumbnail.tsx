import { type CSSProperties, useRef } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import { ZvImage } from '../../../design/photos/image.tsx';
import type { ProductImage } from '../../../domain/product-image.ts';
import type { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { useSeen } from '../../../toolkit/use-seen.tsx';
import styles from './photo-thumbnail.module.css';

/** In points. */
interface ThumbnailShape {
  readonly size: number;
  readonly padding: number;
  readonly radius: number;
  /** Of the picture inside. */
  readonly pictureRadius: number;
}

/** A small photo that leads to the large one, with a menu of what can be done with it. It is fetched when it is seen. */
export function PhotoThumbnail({
  image,
  at,
  isCurrent,
  retentionKey,
  photoStage,
  actions,
  shape,
  onPress,
  ...rest
}: {
  image: ProductImage;
  /** Its place among the photos. */
  at: number;
  isCurrent: boolean;
  retentionKey: string | undefined;
  photoStage: (image: ProductImage) => ProductPhotoStage | undefined;
  actions: () => readonly ZvObjectAction[];
  shape: ThumbnailShape;
  onPress: () => void;
  'data-key'?: string;
}) {
  const { stage, feedback } = useHub((hub) => ({
    stage: photoStage(image),
    feedback: hub.feedback,
  }));
  const { size, padding, radius, pictureRadius } = shape;
  const button = useRef<HTMLButtonElement>(null);
  const isSeen = useSeen(button);
  return (
    <ZvObjectRegion actionsBuilder={actions} feedback={feedback} className={styles.place}>
      <button
        ref={button}
        type="button"
        className={styles.thumbnail}
        style={{ '--size': `${size}px`, borderRadius: radius } as CSSProperties}
        aria-label={`تصویر ${at + 1}`}
        aria-current={isCurrent || undefined}
        onClick={onPress}
      />
      {/* A photo that failed has a button of its own: whoever asks for it again is also led to it. */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears that button */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard presses that button */}
      <div {...rest} className={styles.photo} style={{ inset: padding }} onClick={onPress}>
        {isSeen && (
          <ZvImage
            url={image.thumbnailUrl}
            extraUrls={[image.url, ...image.renditionUrls]}
            height="fill"
            radius={pictureRadius}
            retentionKey={retentionKey}
            photoStage={stage}
            compactStatus
            compactFeedback
            gallery
          />
        )}
      </div>
    </ZvObjectRegion>
  );
}
