import { buildSettings } from '../base/build-settings.ts';
import { isInteger, isJsonObject, type JsonValue } from '../base/json.ts';

/** How many people look at a product right now. */
export interface ViewerCounts {
  readonly productId: number;
  readonly total: number;
  /** On the shop's website. */
  readonly webViewers: number;
  /** In the application. */
  readonly appViewers: number;
  /** When the shop counted, in milliseconds since 1970. */
  readonly sampledAt: number;
}

/** Reads counts; nothing unless all of them are there and add up. */
export function readPdpViewerCounts(value: unknown): ViewerCounts | undefined {
  if (!isJsonObject(value)) return undefined;
  const { product_id: productId, total, wordpress: webViewers, sampled_at_ms: sampledAt } = value;
  const appViewers = value[buildSettings.clientWord];
  if (!isCount(webViewers) || !isCount(appViewers) || total !== webViewers + appViewers) return undefined;
  if (!isCount(productId) || productId === 0 || !isCount(sampledAt) || sampledAt === 0) return undefined;
  return { productId, total, webViewers, appViewers, sampledAt };
}

function isCount(value: JsonValue | undefined): value is number {
  return isInteger(value) && value >= 0;
}
