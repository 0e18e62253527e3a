import { instantText } from '../../../base/instant.ts';
import type { JsonObject } from '../../../base/json.ts';

export const noon = Date.UTC(2026, 2, 21, 12);
export const minute = 60_000;

const hex = (mark: string) => mark.repeat(64).slice(0, 64);
export const storyId = (mark: string) => hex(mark);

/** A story as the shop publishes it, seen for an hour from noon on. `mark` is a hexadecimal digit. */
export function storyEntry(mark: string, more: JsonObject = {}): JsonObject {
  const productId = Number.parseInt(mark, 16) + 1;
  return {
    kind: 'product_story',
    product_id: productId,
    title: `Story ${mark}`,
    story_id: storyId(mark),
    published_at: instantText(noon),
    expires_at: instantText(noon + 60 * minute),
    media: {
      src: `https://media.zelvora.example/${mark}.webp`,
      thumbnail: `https://media.zelvora.example/${mark}-small.webp`,
      source_product_id: productId,
      revision: hex('a'),
      review_status: 'reviewed',
      publication_status: 'published',
    },
    ...more,
  };
}
