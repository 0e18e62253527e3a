/** Of a screen that shows 60 a second. */
const frameMs = 1000 / 60;

interface TraceEvent {
  readonly name: string;
  readonly ph: string;
  readonly pid: number;
  readonly tid: number;
  readonly ts: number;
  readonly dur?: number;
  /** What the thread itself worked, without waiting for a processor. */
  readonly tdur?: number;
}

/** A frame that keeps the page's main thread longer than `limit` ms makes those behind it late. */
export function lateFrames(trace: Buffer, limit = frameMs): number {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: readonly TraceEvent[] };
  const begins = traceEvents
    .filter(({ name, ph }) => name === 'ProxyMain::BeginMainFrame' && ph === 'X')
    .sort((a, b) => a.ts - b.ts);
  const [first] = begins;
  if (!first) throw new Error('The page has drawn nothing');
  const tasks = traceEvents
    .filter(({ ph, pid, tid }) => ph === 'X' && pid === first.pid && tid === first.tid)
    .sort((a, b) => a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0));
  const work = begins.map(() => 0);
  let frame = 0;
  let ended = 0;
  for (const { ts, dur = 0, tdur = 0 } of tasks) {
    if (ts < ended) continue; // part of the task before
    ended = ts + dur;
    while ((begins[frame + 1]?.ts ?? Number.POSITIVE_INFINITY) <= ended) frame++;
    work[frame] = (work[frame] ?? 0) + tdur / 1000;
  }
  return work.reduce((late, ms) => late + Math.max(0, Math.ceil(ms / limit) - 1), 0);
}
