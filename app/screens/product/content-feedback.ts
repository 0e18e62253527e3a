import { isInteger, objectMap } from '../../base/json.ts';
import type { Product } from '../../domain/product.ts';
import { ContentDemandController } from '../../features/content-demand/content-demand-controller.ts';
import type { ZvContentFeedbackStatus } from '../../features/content-demand/content-demand-snapshot.ts';
import { isSameRepresentation, renderedQuality } from './content-representation.ts';

/** What the card about missing content shows and can do. An action that is missing can't be taken now. */
export interface ContentFeedback {
  /** The shop can be asked for what is missing. */
  readonly requestable: boolean;
  /** There is an earlier request. */
  readonly tracked: boolean;
  /** The names of what is missing. */
  readonly subjects: readonly string[];
  readonly status: ZvContentFeedbackStatus;
  readonly requestCount: number | undefined;
  readonly message: string | undefined;
  readonly onRequest: (() => void) | undefined;
  readonly onRetry: (() => void) | undefined;
  readonly onRequestAgain: (() => void) | undefined;
}

const unavailable = 'این امکان اکنون در دسترس نیست؛ درخواست قبلی شما حفظ شده است.';

/** Joins what the page shows of a product with what is known of the shopper's request for more. */
export function contentFeedback(
  product: Product,
  controller: ContentDemandController,
  isAvailable: boolean,
): ContentFeedback {
  const { id } = product;
  const demand = controller.forProduct(id);
  const rendered = renderedQuality(product);
  const requestable = isAvailable && rendered?.requestable === true;
  const isCurrent =
    requestable && demand.quality?.productId === id && isSameRepresentation(demand.quality, rendered);
  const canAct = isCurrent && controller.restored;
  const canAskAnew = canAct && demand.canRequestAgain;
  const request = () => void controller.request(id);
  const requestAgain = () => void controller.requestAgain(id);
  const recover = () => void controller.recover(id);

  const isRefused = demand.rejection !== undefined;
  const canRetry = isAvailable && (isCurrent || demand.hasIntent) && (!isRefused || canAskAnew);
  return {
    requestable,
    tracked: demand.hasIntent,
    subjects: requestable
      ? rendered.missing.map(ContentDemandController.subjectLabel)
      : demand.hasIntent
        ? demand.subjects
        : [],
    status: demand.status,
    requestCount: greatest(requestCountOf(product), demand.uniqueRequestCount),
    message: isAvailable ? demand.message : unavailable,
    onRequest: canAct ? request : undefined,
    onRetry: canRetry ? (isRefused ? requestAgain : demand.hasIntent ? recover : request) : undefined,
    onRequestAgain: canAskAnew ? requestAgain : undefined,
  };
}

function requestCountOf({ json }: Product): number | undefined {
  const { unique_request_count: count } = objectMap(json.content_feedback);
  return isInteger(count) && count >= 0 ? count : undefined;
}

function greatest(a: number | undefined, b: number | undefined): number | undefined {
  return a === undefined || b === undefined ? (a ?? b) : Math.max(a, b);
}
