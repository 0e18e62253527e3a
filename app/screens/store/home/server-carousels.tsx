import type { Listenable } from '../../../base/change-notifier.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { Uri } from '../../../base/uri.ts';
import { ZvImage } from '../../../design/photos/image.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import { PageRow } from '../../../toolkit/lists/page-row.tsx';
import styles from './server-carousels.module.css';

/** The shop's banners, one page each. */
export function ServerCarousels({
  items,
  action,
  reconnect,
}: {
  items: readonly JsonObject[];
  /** What a touch on a banner does; without it the banner only tells something. */
  action: (item: JsonObject) => (() => void) | undefined;
  /** Gives notice when the network is back. */
  reconnect: Listenable;
}) {
  const isLarge = useScaledText(14) > 21;
  if (items.length === 0) return null;
  return (
    <div className={styles.carousel}>
      <PageRow label="پیشنهادهای ویژه" height={isLarge ? 260 : 180}>
        {items.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the shop's list has no names of its own
          <Banner key={index} item={item} onPress={action(item)} reconnect={reconnect} />
        ))}
      </PageRow>
    </div>
  );
}

function Banner({
  item,
  onPress,
  reconnect,
}: {
  item: JsonObject;
  onPress: (() => void) | undefined;
  reconnect: Listenable;
}) {
  const image = pictureOf(item);
  const title = textForm(item.title);
  return (
    <div
      className={styles.banner}
      data-picture={image ? '' : undefined}
      {...(onPress && objectArea(onPress))}
    >
      {image && <ZvImage url={image} height="fill" fit="cover" reconnect={reconnect} compactFeedback />}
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

function pictureOf({ image }: JsonObject): string | undefined {
  const address = textForm(image).trim();
  const uri = Uri.parse(address);
  return uri?.host && (uri.scheme === 'https' || uri.scheme === 'http') ? address : undefined;
}
