import { intValue, isInteger, type JsonObject, objectMap, parseJson, textForm } from '../../base/json.ts';
import { readPdpViewerCounts, type ViewerCounts } from '../viewer-counts.ts';
import { catalogEventKinds, readAccountKind, type ShopEvent, viewerPresenceKind } from './event-kinds.ts';

/** A message of the shop on the shopper's websocket. */
export type ShopperFrame =
  /** The greeting. With `reset` the shop can't tell what was missed, and counts from `cursor` on. */
  | { readonly kind: 'connected'; readonly reset: boolean; readonly cursor: number | undefined }
  | { readonly kind: 'viewers'; readonly counts: ViewerCounts }
  /** What happened to the catalog before this cursor is lost. */
  | { readonly kind: 'catalog-reset'; readonly cursor: number }
  /** The number counts even when the event itself can't be read. */
  | { readonly kind: 'event'; readonly sequence: number; readonly event: ShopEvent | undefined };

/** Reads a frame; nothing for what says nothing. */
export function readShopperFrame(text: string): ShopperFrame | undefined {
  const frame = objectMap(parseJson(text));
  const name = textForm(frame.event ?? frame.name);
  const data = objectMap(frame.data);
  const reset = data.cursor_reset_required === true;
  const cursor = isInteger(data.cursor) && data.cursor >= 0 ? data.cursor : undefined;
  if (name === 'connected') return { kind: 'connected', reset, cursor };
  if (name === 'pong') return undefined;
  if (name === viewerPresenceKind) {
    const counts = readPdpViewerCounts(frame.data);
    return counts && { kind: 'viewers', counts };
  }
  if (reset && catalogEventKinds.has(name)) {
    return cursor !== undefined && frame.id === cursor ? { kind: 'catalog-reset', cursor } : undefined;
  }
  return { kind: 'event', sequence: intValue(frame.id), event: readEvent(name, frame) };
}

/** Nothing for an event that says nothing to this application, or that can't be told from others. */
function readEvent(name: string, frame: JsonObject): ShopEvent | undefined {
  const eventId = frame.event_id ?? undefined;
  if (eventId !== undefined && typeof eventId !== 'string') return undefined;
  if (catalogEventKinds.has(name)) return { about: 'catalog', name, eventId, data: frame.data };
  const kind = readAccountKind(name);
  return kind && { about: 'account', name: kind, eventId };
}
