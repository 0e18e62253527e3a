/*
 * Feeds tables of statuses and headers to the functions that read picture answers, and compares
 * what they make of them. The rows write headers as plain objects, which become maps just before
 * the call, with names in lower case as the code looks them up. No state is shared, so a row can
 * be added or moved freely.
 */
import { expect, test } from 'vitest';
import { imageSizes } from './image-answer.ts';
import { announcesPreparation, imageRefusal } from './pictureless-answer.ts';

/**
 * Without this pair the byte count of the media host is ignored, so rows that want it to count
 * spread these in.
 */
const ready = { 'x-zelvora-media-state': 'ready', 'x-zelvora-media-event': 'preview.ready' };

// Each row ends with the expected `contentLength` and `total`. In the compressed rows the 9 counts
// packed bytes and is dropped. 9007199254740992 is 2^53, one more than the largest safe integer.
// Bytes count from zero, so a picture of 1000 ends at 999 and a range up to 1000 is refused.
test.each<[string, number, Record<string, string>, number | undefined, number | undefined]>([
  ['plain', 200, { 'content-length': '5000' }, 5000, 5000],
  [
    'media size agrees',
    200,
    { 'content-length': '5000', 'x-zelvora-media-bytes': '5000', ...ready },
    5000,
    5000,
  ],
  [
    'media size differs',
    200,
    { 'content-length': '5000', 'x-zelvora-media-bytes': '6000', ...ready },
    5000,
    undefined,
  ],
  ['media size without a ready answer', 200, { 'x-zelvora-media-bytes': '6000' }, undefined, undefined],
  ['compressed', 200, { 'content-length': '9', 'content-encoding': 'GZIP' }, undefined, undefined],
  [
    'compressed with a media size',
    200,
    { 'content-length': '9', 'content-encoding': 'gzip', 'x-zelvora-media-bytes': '50', ...ready },
    50,
    50,
  ],
  ['no size', 200, { 'content-length': '0' }, undefined, undefined],
  ['beyond exact numbers', 200, { 'content-length': '9007199254740992' }, undefined, undefined],
  ['not modified', 304, { 'content-length': '5000' }, undefined, undefined],
  ['a range', 206, { 'content-range': 'bytes 100-199/1000', 'content-length': '100' }, 100, 1000],
  [
    'a range of another length',
    206,
    { 'content-range': 'bytes 100-199/1000', 'content-length': '99' },
    99,
    undefined,
  ],
  ['a range past the end', 206, { 'content-range': 'bytes 900-1000/1000' }, undefined, undefined],
  [
    'a compressed range',
    206,
    { 'content-range': 'bytes 0-9/10', 'content-encoding': 'br' },
    undefined,
    undefined,
  ],
])('sizes: %s', (_, status, headers, contentLength, total) => {
  expect(imageSizes(status, new Map(Object.entries(headers)))).toEqual({ contentLength, total });
});

// Each row ends with the expected reason, failure stage and server hop. A standard phrase is no
// reason, whatever its case, spacing or leading code. `nginxish` must not pass for nginx, so the
// `server` header decides there. An unknown proxy error gives no stage, but its proxy is still
// named.
test.each<[number, string, Record<string, string>, (string | undefined)[]]>([
  [503, 'Service Unavailable', {}, [undefined, undefined, undefined]],
  [503, ' 503  service unavailable ', {}, [undefined, undefined, undefined]],
  [503, 'upstream paused', {}, ['upstream paused', undefined, undefined]],
  [502, 'upstream paused', {}, [undefined, undefined, undefined]],
  [502, '', { via: '1.1 arvancloud (x)' }, [undefined, undefined, 'ArvanCloud']],
  [502, '', { via: '1.1 nginxish', server: 'Apache/2.4' }, [undefined, undefined, 'Apache']],
  [
    502,
    '',
    { 'proxy-status': 'edge7; Error=Connection_Refused, x', server: 'nginx' },
    [undefined, 'مقصد اتصال واسط را نپذیرفت.', 'nginx'],
  ],
  [502, '', { 'proxy-status': 'cloudflare; error=other_token' }, [undefined, undefined, 'Cloudflare']],
])('refusal %i %s %o', (status, phrase, headers, [reason, failureStage, serverHop]) => {
  expect(imageRefusal(status, phrase, new Map(Object.entries(headers)))).toEqual({
    reason,
    failureStage,
    serverHop,
  });
});

test('a preparation notice has no size yet', () => {
  const media = { schema: 'zelvora.media-state.v1', state: 'generating', event: 'preview.generating' };
  expect(announcesPreparation(JSON.stringify({ media }))).toBe(true);
  // A null size counts as not known yet, just like a missing one.
  expect(announcesPreparation(JSON.stringify({ media: { ...media, total_bytes: null } }))).toBe(true);
  expect(announcesPreparation(JSON.stringify({ media: { ...media, total_bytes: 7 } }))).toBe(false);
  expect(announcesPreparation(JSON.stringify({ media: [media] }))).toBe(false);
  // Text that breaks off gives false instead of throwing.
  expect(announcesPreparation('{"media":')).toBe(false);
});
