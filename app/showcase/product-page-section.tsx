/*
 * Shows pieces of the product page: the viewer count, the reveal of a QR frame and the feedback
 * box in its statuses. Only the reveal has state here, a counter that lets it be played again.
 */
import { useState } from 'react';
import type { ZvContentFeedbackStatus } from '../features/content-demand/content-demand-snapshot.ts';
import { ZvProductContentFeedback } from '../features/content-demand/view/product-content-feedback.tsx';
import { ProductQrReveal } from '../features/qr-codes/view/product-qr-reveal.tsx';
import { LiveViewers } from '../screens/product/live-viewers.tsx';
import { Button } from '../toolkit/controls/button.tsx';
import { Specimen } from './section.tsx';

/**
 * The order matters, because the place of a status also decides its subjects and its request count
 * below.
 */
const statuses: readonly ZvContentFeedbackStatus[] = [
  'idle',
  'sending',
  'offline',
  'pending',
  'uncertain',
  'admitted',
  'error',
];

const nothing = () => undefined;

export function ProductPageSection() {
  // Used as the React key of the reveal: each press gives a new key, so React mounts a fresh one
  // that begins from its initial state.
  const [run, setRun] = useState(0);
  // `place % 3` drops 0, 1 or 2 subjects, so 'sending' at place 1 shows two. Counts grow as powers
  // of 12 to try longer numbers: 12 for 'sending', 20736 for 'uncertain', 2985984 for 'error', and
  // none for 'idle'.
  return (
    <>
      <Specimen title="بینندگان">
        <LiveViewers counts={{ productId: 1, total: 1234, webViewers: 1200, appViewers: 34, sampledAt: 1 }} />
      </Specimen>
      <Specimen title="قاب کد QR">
        <ProductQrReveal key={run}>
          <div style={{ inlineSize: 200, blockSize: 200, background: 'var(--surface-container-high)' }} />
        </ProductQrReveal>
        <Button variant="text" onClick={() => setRun(run + 1)}>
          دوباره
        </Button>
      </Specimen>
      <Specimen title="تکمیل اطلاعات">
        {statuses.map((status, place) => (
          <ZvProductContentFeedback
            key={status}
            requestable={status !== 'uncertain'}
            tracked={status !== 'idle'}
            subjects={['عکس واقعی', 'توضیحات', 'پین‌آوت'].slice(place % 3)}
            status={status}
            requestCount={place === 0 ? undefined : 12 ** place}
            countShown
            message={undefined}
            onRequest={nothing}
            onRetry={nothing}
            onRequestAgain={status === 'admitted' ? nothing : undefined}
          />
        ))}
      </Specimen>
    </>
  );
}
