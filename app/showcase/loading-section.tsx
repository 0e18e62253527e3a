/*
 * Shows spinners, progress bars and photo skeletons, with and without a progress value, with no
 * state of its own.
 */
import { ZvImageSkeleton, ZvLoadingIndicator, ZvSpinner } from '../design/loading.tsx';
import { LinearProgress } from '../toolkit/controls/linear-progress.tsx';
import { Specimen } from './section.tsx';

/**
 * Spinner values cover both sides of the range from 0 to 1: none, -1 below it, 0.25 and 0.5
 * inside, 1.4 above. The skeletons sit in boxes of fixed size, one of them with `fill`.
 */
export function LoadingSection() {
  return (
    <>
      <Specimen title="چرخان" row>
        <ZvSpinner size={20} />
        <ZvSpinner size={48} />
        <ZvSpinner size={48} value={-1} />
        <ZvSpinner size={48} value={0.25} />
        <ZvSpinner size={48} value={0.5} />
        <ZvSpinner size={48} value={1.4} />
      </Specimen>
      <Specimen title="نوار">
        <ZvLoadingIndicator />
        <ZvLoadingIndicator value={0.4} />
        <LinearProgress />
        <LinearProgress value={0.65} color="var(--on-surface-variant)" />
      </Specimen>
      <Specimen title="جای عکس" row>
        <div style={{ inlineSize: 200, blockSize: 100 }}>
          <ZvImageSkeleton />
        </div>
        <div style={{ inlineSize: 150, blockSize: 150 }}>
          <ZvImageSkeleton fill />
        </div>
      </Specimen>
    </>
  );
}
