/*
 * Shows a sideways row of banners with a dot for each when there is more than one. A scroll
 * position tied to the scrolling element tells which page is nearest, and that page number marks
 * the dot. A mouse drag ends by gliding to the nearest page through the same position.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { type JsonObject, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import { ZvImage } from '../../design/photos/image.tsx';
import { Ink } from '../../toolkit/controls/ink.tsx';
import { useScaledText } from '../../toolkit/device.tsx';
import { dragByMouse } from '../../toolkit/mouse-drag.ts';
import { ScrollPosition } from '../../toolkit/scroll-position.ts';
import styles from './server-carousels.module.css';

/** The shop's banners, one page each. */
export function ServerCarousels({
  items,
  action,
}: {
  items: readonly JsonObject[];
  /** What a touch on a banner does; without it the banner only tells something. */
  action: (item: JsonObject) => (() => void) | undefined;
}) {
  // True once text of size 14 is scaled past 21, one and a half times; the banners then grow from
  // 180 to 260 so that the titles have room.
  const isLarge = useScaledText(14) > 21;
  const pages = useRef<HTMLDivElement>(null);
  // Made once and kept across renders, since a new position would make the effect detach and
  // attach again.
  const [position] = useState(() => new ScrollPosition('horizontal'));
  const [shown, setShown] = useState(0);
  // For an empty list this is -1. When banners arrive the value changes, which runs the effect
  // again now that there is an element to attach to.
  const last = items.length - 1;
  useLayoutEffect(() => {
    const element = pages.current;
    if (!element) return;
    // The share of the way scrolled, turned into a page number. With four banners and a maxOffset
    // of 900, an offset of 500 gives 500 / 900 * 3 = 1.67, so page 2, and letting go glides to 2 /
    // 3 * 900 = 600. The "|| 1" guards keep a single banner from dividing by zero.
    const page = () => Math.round((position.offset / (position.maxOffset || 1)) * last);
    const follow = () => setShown(page());
    const detach = position.attach(element);
    const letGo = dragByMouse(element, () => {
      void position.animateTo((page() / (last || 1)) * position.maxOffset);
    });
    position.addListener(follow);
    return () => {
      position.removeListener(follow);
      letGo();
      detach();
    };
  }, [position, last]);

  // Stands after the hooks because React needs the same hooks in each render.
  if (items.length === 0) return null;
  return (
    <section className={styles['carousel']} aria-label="پیشنهادهای ویژه">
      <div ref={pages} className={styles['pages']} style={{ blockSize: isLarge ? 260 : 180 }}>
        {items.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the shop's list has no names of its own
          <Banner key={index} item={item} onPress={action(item)} />
        ))}
      </div>
      {items.length > 1 && (
        <div className={styles['dots']} aria-hidden="true">
          {items.map((_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <span key={index} data-shown={index === shown || undefined} />
          ))}
        </div>
      )}
    </section>
  );
}

function Banner({ item, onPress }: { item: JsonObject; onPress: (() => void) | undefined }) {
  const image = pictureOf(item);
  const content = (
    <>
      {image && <ZvImage url={image} height="fill" fit="cover" />}
      <span className={styles['title']}>{textForm(item.title)}</span>
    </>
  );
  // An empty string sets the attribute, undefined leaves it out.
  const look = { className: styles['banner'], 'data-picture': image ? '' : undefined };
  return onPress ? (
    <Ink {...look} onClick={onPress}>
      {content}
    </Ink>
  ) : (
    <div {...look}>{content}</div>
  );
}

/**
 * Accepts only an http or https address with a host. A bare path gives undefined, and the banner
 * then shows its title alone.
 */
function pictureOf({ image }: JsonObject): string | undefined {
  const address = textForm(image).trim();
  const uri = Uri.parse(address);
  return uri?.host && (uri.scheme === 'https' || uri.scheme === 'http') ? address : undefined;
}
