import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Answer } from './answer.ts';

const compress = promisify(gzip);
const worthwhile = 1024;

/** Content negotiation: JSON travels compressed to clients that accept gzip. */
export async function compressed(answer: Answer, acceptEncoding: string): Promise<Answer> {
  const { etag, ...headers } = answer.headers;
  const isText = headers['content-type']?.startsWith('application/json') && !answer.stream;
  if (!isText || answer.body.length < worthwhile || !/\bgzip\b/i.test(acceptEncoding)) return answer;
  return {
    ...answer,
    headers: {
      ...headers,
      'content-encoding': 'gzip',
      vary: 'accept-encoding',
      // The same document, but no longer the same bytes.
      ...(etag && { etag: `W/${etag}` }),
    },
    body: await compress(answer.body),
  };
}
