import { parseInteger } from '../../base/json.ts';

export interface StreamedEvent {
  /** 0 for an event without a number. */
  readonly id: number;
  readonly data: string;
}

/**
 * Reads the shop's public event stream. Unlike other streams of its kind, several data lines are joined
 * with nothing between them. Text that is not UTF-8 ends the reading with a failure.
 */
export async function* readStreamedEvents(body: AsyncIterable<Uint8Array>): AsyncGenerator<StreamedEvent> {
  let id = 0;
  let data = '';
  for await (const line of readLines(body)) {
    if (line.startsWith('id:')) id = parseInteger(line.slice(3)) ?? 0;
    else if (line.startsWith('data:')) data += line.slice(5).trim();
    else if (line === '' && data !== '') {
      yield { id, data };
      id = 0;
      data = '';
    }
  }
}

/** Lines end with LF, CR or both, each as soon as its end has come. */
async function* readLines(body: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder('utf-8', { fatal: true });
  let rest = '';
  let afterReturn = false;
  for await (const chunk of body) {
    const text = decoder.decode(chunk, { stream: true });
    if (text === '') continue;
    const news = afterReturn && text.startsWith('\n') ? text.slice(1) : text;
    afterReturn = text.endsWith('\r');
    const lines = (rest + news).split(/\r\n|\n|\r/);
    rest = lines.pop() ?? '';
    yield* lines;
  }
  decoder.decode(); // half a character at the end is a failure too
}
