/*
 * Draws the shop's banners as a row of pages and spreads out the loading of their pictures.
 * `ServerCarousels` holds one number, how many banners from the start may load, and each `Banner`
 * gets a flag worked out from it. A timer raises that number by one while this place is not
 * offstage; a scroll inside the row raises it to the full count at once. The title shows from the
 * start, with or without a picture.
 */
import { useEffect, useState } from 'react';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { Uri } from '../../../base/uri.ts';
import { ZvImage } from '../../../design/photos/image.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { PageRow } from '../../../toolkit/lists/page-row.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import styles from './server-carousels.module.css';

const nextPictureMs = 1500;

/** The shop's banners, one page each. Those beyond the first are fetched while the shopper stays, or as she turns to them. */
export function ServerCarousels({
  items,
  action,
}: {
  items: readonly JsonObject[];
  /** What a touch on a banner does; without it the banner only tells something. */
  action: (item: JsonObject) => (() => void) | undefined;
}) {
  // The limit is one and a half times the normal size (21 / 14); beyond it the row grows from 180
  // to 260.
  const isLarge = useScaledText(14) > 21;
  const isSeen = usePlace(({ offstage }) => !offstage);
  const [fetched, setFetched] = useState(1);
  const isDone = fetched >= items.length;
  // Each raise changes `fetched`, which runs the effect again for the next one: of three banners,
  // the second may load after 1.5 s and the third after 3 s. Going offstage clears the timer, and
  // coming back begins a whole wait anew.
  useEffect(() => {
    if (!isSeen || isDone) return;
    const timer = setTimeout(() => setFetched(fetched + 1), nextPictureMs);
    return () => clearTimeout(timer);
  }, [isSeen, isDone, fetched]);
  if (items.length === 0) return null;
  // Scroll events do not bubble, so the outer element has to listen in the capture phase to hear
  // the row within it.
  return (
    <div className={styles.carousel} onScrollCapture={() => setFetched(items.length)}>
      <PageRow label="پیشنهادهای ویژه" height={isLarge ? 260 : 180}>
        {items.map((item, index) => (
          <Banner
            // biome-ignore lint/suspicious/noArrayIndexKey: the shop's list has no names of its own
            key={index}
            item={item}
            isFetched={index < fetched}
            onPress={action(item)}
          />
        ))}
      </PageRow>
    </div>
  );
}

function Banner({
  item,
  isFetched,
  onPress,
}: {
  item: JsonObject;
  isFetched: boolean;
  onPress: (() => void) | undefined;
}) {
  const image = pictureOf(item);
  const title = textForm(item.title);
  return (
    <div
      className={styles.banner}
      data-picture={image ? '' : undefined}
      {...(onPress && objectArea(onPress))}
    >
      {image && isFetched && <ZvImage fullUrl={image} height="fill" fit="cover" compactFeedback />}
      {onPress ? (
        <Ink {...objectButton} className={styles.title}>
          {title}
        </Ink>
      ) : (
        <span className={styles.title}>{title}</span>
      )}
    </div>
  );
}

/**
 * Takes an http or https address with a host; anything else gives undefined, and the banner stays
 * a title without a picture.
 */
function pictureOf({ image }: JsonObject): string | undefined {
  const address = textForm(image).trim();
  const uri = Uri.parse(address);
  return uri?.host && (uri.scheme === 'https' || uri.scheme === 'http') ? address : undefined;
}
