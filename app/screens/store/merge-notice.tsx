import { useHub } from '../../app-state/hub-scope.tsx';
import { showAccountMerge } from '../../features/account-merge/view/show-account-merge.ts';
import styles from './merge-notice.module.css';
import { useStore } from './store-context.tsx';
import { StoreNotice } from './store-notice.tsx';

/** Banner while a merge of accounts is not settled: until then nothing of the account can change. */
export function MergeNotice() {
  const { context } = useStore();
  const needsRecovery = useHub((hub) => hub.mergeNeedsRecovery);
  if (!needsRecovery) return null;
  return (
    <div className={styles.place}>
      <StoreNotice icon="person" actionLabel="بررسی نتیجه" onAction={() => void showAccountMerge(context)}>
        برای ادامه تغییرات حساب، نتیجه ادغام را بررسی کنید.
      </StoreNotice>
    </div>
  );
}
