/*
 * Checks when the judgement of a product's content, and the pinout that came with it, may be used.
 * Each case changes a few fields of `whole`, a product in which everything agrees, and names what
 * is left: both, the judgement alone, or nothing.
 */
import { expect, test } from 'vitest';
import { type JsonObject, objectMap } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { pinoutSnapshot, renderedQuality } from './content-representation.ts';

const revision = 'a'.repeat(64);
const field = (state: string, reason: string, more: JsonObject = {}) => ({ state, reason, ...more });
/**
 * The pinout field names product 7 and revision 'v2', which `pinout` below must repeat to count as
 * the judged one.
 */
const quality: JsonObject = {
  policy_version: 1,
  product_id: 7,
  research_parent_id: 7,
  revision,
  requestable: false,
  fields: {
    image: field('present', 'gallery_available'),
    description: field('present', 'authored_text'),
    pinout: field('present', 'normalized_pinout', { source_product_id: 7, revision: 'v2' }),
  },
  assessed_fields: ['image', 'description', 'pinout'],
  missing: [],
  outcome: 'content_ready',
  snapshot_token: `a.${revision}`,
  valid_until: '2027-01-01T00:00:00Z',
};
const pinout: JsonObject = {
  schema_version: 1,
  product_id: 7,
  source_product_id: 7,
  revision: 'v2',
  groups: [],
  sections: [{ id: 'a', rows: 1, columns: 1, rotation: 0, pins: [{ row: 0, column: 0, state: 'missing' }] }],
};
const whole: JsonObject = {
  id: 7,
  description: '<p>About</p>',
  content_presentation_resolved: true,
  content_quality: quality,
  pinout,
};
/**
 * Because this judgement is `requestable`, an empty description beside a summary does not make it
 * void, as it does with `quality`.
 */
const gap: JsonObject = {
  ...quality,
  requestable: true,
  fields: { ...objectMap(quality.fields), description: field('missing', 'empty') },
  missing: ['missing_description'],
  outcome: 'content_gap',
};

// A description of one space counts as empty. With a summary present it contradicts the 'present'
// in the judgement, so nothing remains; without a summary the judgement stands.
test.each<[string, JsonObject, string]>([
  ['everything fits together', {}, 'judged, with pinout'],
  ['a product that is not settled yet', { content_presentation_resolved: false }, 'nothing'],
  ['no judgement', { content_quality: null }, 'nothing'],
  ['a judgement of another product', { content_quality: { ...quality, product_id: 8 } }, 'nothing'],
  ['a pinout of an older version', { pinout: { ...pinout, revision: 'v1' } }, 'nothing'],
  ['a pinout of another product', { pinout: { ...pinout, source_product_id: 8 } }, 'nothing'],
  ['a broken pinout', { pinout: { ...pinout, sections: [] } }, 'nothing'],
  ['a description that only the summary has', { description: ' ', short_description: 'Short' }, 'nothing'],
  ['neither description nor summary', { description: '' }, 'judged, with pinout'],
  [
    'a gap that can be filled',
    { content_quality: gap, description: '', short_description: 'Short' },
    'judged, with pinout',
  ],
  [
    'no pinout needed',
    {
      content_quality: {
        ...quality,
        fields: {
          ...objectMap(quality.fields),
          pinout: field('not_applicable', 'editorial_not_applicable'),
        },
      },
    },
    'judged',
  ],
])('%s', (_, change, expected) => {
  // A new product for each case, since readings are remembered by product object.
  const product = new Product({ ...whole, ...change });
  const judged = renderedQuality(product) ? 'judged' : 'nothing';
  // A pinout that outlived its judgement would read 'nothing, with pinout', which no case expects:
  // both must go together.
  expect(pinoutSnapshot(product) ? `${judged}, with pinout` : judged).toBe(expected);
});
