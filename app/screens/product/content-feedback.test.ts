/*
 * Checks what `contentFeedback` makes of one fixed product and a hand-made controller. `feedback`
 * builds the controller, runs the function and calls the actions that come back, noting which
 * controller method each one reaches. The table test compares these notes, and the last test the
 * values that the card shows.
 */
import { expect, test } from 'vitest';
import { Product } from '../../domain/product.ts';
import type { ContentDemandController } from '../../features/content-demand/content-demand-controller.ts';
import type { ContentDemandSnapshot } from '../../features/content-demand/content-demand-snapshot.ts';
import type { ContentSignalRejection } from '../../features/content-demand/content-signal-answers.ts';
import { contentFeedback } from './content-feedback.ts';
import { renderedQuality } from './content-representation.ts';

const revision = 'a'.repeat(64);
const product = new Product({
  id: 7,
  content_presentation_resolved: true,
  content_feedback: { unique_request_count: 5 },
  content_quality: {
    policy_version: 1,
    product_id: 7,
    research_parent_id: 7,
    revision,
    requestable: true,
    fields: {
      image: { state: 'missing', reason: 'confirmed_none' },
      description: { state: 'missing', reason: 'empty' },
      pinout: { state: 'not_applicable', reason: 'editorial_not_applicable' },
    },
    assessed_fields: ['pinout', 'image', 'description'],
    missing: ['missing_image', 'missing_description'],
    outcome: 'content_gap',
    snapshot_token: `a.${revision}`,
    valid_until: '2027-01-01T00:00:00Z',
  },
});

/**
 * Its content does not matter: `contentFeedback` asks only whether there is a rejection.
 */
const rejection = {} as ContentSignalRejection;

function feedback(change: Partial<ContentDemandSnapshot> = {}, { restored = true, isAvailable = true } = {}) {
  const called: string[] = [];
  const controller = {
    restored,
    // The quality is read from the same product, so it counts as current unless a case changes it.
    // The subject differs from what the product misses, which shows the source of the names on the
    // card.
    forProduct: (): ContentDemandSnapshot => ({
      status: 'idle',
      quality: renderedQuality(product),
      subjects: ['پین‌آوت'],
      hasIntent: false,
      message: undefined,
      rejection: undefined,
      uniqueRequestCount: undefined,
      canRequestAgain: false,
      ...change,
    }),
    request: async () => void called.push('request'),
    requestAgain: async () => void called.push('requestAgain'),
    recover: async () => void called.push('recover'),
  } as unknown as ContentDemandController;
  const { onRequest, onRetry, onRequestAgain, ...shown } = contentFeedback(product, controller, isAvailable);
  // The controller's methods note their name before any wait, so it can be taken off right after
  // the call. An action that is missing notes nothing and becomes `-`.
  const actions = [onRequest, onRetry, onRequestAgain].map((action) => {
    action?.();
    return called.pop() ?? '-';
  });
  return { ...shown, actions: actions.join(' ') };
}

// The three words stand for `onRequest`, `onRetry` and `onRequestAgain`. After a refusal a retry
// is possible only once asking again is allowed, and it then takes that same way.
test.each<[string, Parameters<typeof feedback>, string]>([
  ['nothing asked yet', [], 'request request -'],
  ['earlier requests are not known', [{}, { restored: false }], '- request -'],
  ['the page has not been judged yet', [{ quality: undefined }], '- - -'],
  ['a request under way', [{ hasIntent: true }], 'request recover -'],
  ['taken a day ago', [{ hasIntent: true, canRequestAgain: true }], 'request recover requestAgain'],
  ['refused', [{ hasIntent: true, rejection }], 'request - -'],
  [
    'refused, and open again',
    [{ hasIntent: true, rejection, canRequestAgain: true }],
    'request requestAgain requestAgain',
  ],
  ['the shop takes no requests', [{ hasIntent: true }, { isAvailable: false }], '- - -'],
])('%s', (_, given, actions) => {
  expect(feedback(...given).actions).toBe(actions);
});

test('the card tells what is missing, or what was asked for, and how many have asked', () => {
  // The product misses an image and a description, so these are named instead of the subject in
  // the snapshot. Of the counts 5 and 3 the greater wins.
  expect(feedback({ uniqueRequestCount: 3 })).toMatchObject({
    requestable: true,
    subjects: ['عکس واقعی', 'توضیحات'],
    requestCount: 5,
  });
  // With the shop closed to requests, the earlier one supplies the subject, and its 9 beats the
  // product's 5.
  expect(feedback({ uniqueRequestCount: 9, hasIntent: true }, { isAvailable: false })).toMatchObject({
    requestable: false,
    subjects: ['پین‌آوت'],
    requestCount: 9,
    message: 'این امکان اکنون در دسترس نیست؛ درخواست قبلی شما حفظ شده است.',
  });
});
