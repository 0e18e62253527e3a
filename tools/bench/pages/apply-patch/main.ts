/*
 * Puts two timed jobs on the window: a plain copy of the base file to the output path, and a run
 * of DeltaWorker while the page redraws itself at each frame. Both use the same platform files and
 * give milliseconds.
 */
import { systemClock } from '../../../../app/base/clock.ts';
import type { ApplyJob } from '../../../../app/features/updates/delta-job.ts';
import { DeltaWorker } from '../../../../app/features/updates/delta-worker.ts';
import { createPagePlatform } from '../../../../app/platform/page-platform.ts';

const { files } = createPagePlatform();
const pieceBytes = 2 ** 16;

async function copy(from: string, to: string): Promise<void> {
  await files.write(to, new Uint8Array());
  // An empty piece marks the end: 150,000 bytes come as 65,536, 65,536 and 18,928, then nothing.
  // The offset moves by a whole piece, so only the last one may be shorter.
  for (let offset = 0; ; offset += pieceBytes) {
    const piece = await files.read(from, offset, pieceBytes);
    if (piece.length === 0) return;
    await files.append(to, piece);
  }
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

let isDrawing = false;
function draw(): void {
  document.body.textContent = String(performance.now());
  if (isDrawing) requestAnimationFrame(draw);
}

Object.assign(window, {
  copy: (job: ApplyJob) => time(() => copy(job.basePath, job.outputPath)),
  /** The page draws meanwhile, as it would for a shopper who looks around. */
  apply: async (job: ApplyJob) => {
    isDrawing = true;
    draw();
    const took = await time(() => new DeltaWorker(files, systemClock).run(job));
    isDrawing = false;
    return took;
  },
});
