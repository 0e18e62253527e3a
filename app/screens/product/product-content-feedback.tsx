/*
 * Joins the product with the shared state of content requests, and hands what contentFeedback
 * makes of them to the view.
 */
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import type { Product } from '../../domain/product.ts';
import { ZvProductContentFeedback } from '../../features/content-demand/view/product-content-feedback.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { contentFeedback } from './content-feedback.ts';

/** What the page in view lacks, and the shopper's request for it. */
export function ProductContentFeedback({ product }: { product: Product }) {
  // The controller is listened to, so a request that changes it draws this part again without a
  // new product.
  const controller = useListenable(useAppState().contentDemand);
  const isAvailable = useHub((hub) => hub.contentDemandAvailable);
  const feedback = contentFeedback(product, controller, isAvailable);
  return <ZvProductContentFeedback {...feedback} countShown={feedback.requestable} />;
}
