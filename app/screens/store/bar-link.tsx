import { useState } from 'react';
import { useHub } from '../../app-state/hub-scope.tsx';
import { WayToBar } from '../../features/keyboard/view/way-to-bar.ts';
import { Button } from '../../toolkit/controls/button.tsx';
import styles from './bar-link.module.css';
import { barTabs } from './store-tab-looks.ts';

/** Skip link: the first stop of the keys leads past the store's lists to the bar, for those who know nothing of F6. */
export function BarLink() {
  const hasBar = useHub(({ settings }) => barTabs[settings.navigationMode].length > 0);
  const [bar] = useState(() => new WayToBar());
  if (!hasBar) return null;
  return (
    <div className={styles.place} data-part="bar-link">
      <Button onClick={() => bar.go()}>رفتن به نوار پایین</Button>
    </div>
  );
}
