/*
 * Shows the two ways to reach an object's actions, a menu button and a region around a card, both
 * fed from one list. That list is built again in each render, so its wording follows the
 * `compared` state.
 */
import { useState } from 'react';
import { objectLinkActions } from '../design/objects/object-action.tsx';
import { ZvObjectMenuButton } from '../design/objects/object-menu-button.tsx';
import { ZvObjectRegion } from '../design/objects/object-region.tsx';
import { useViewContext } from '../design/use-view-context.tsx';
import { Card } from '../toolkit/controls/card.tsx';
import { Specimen } from './section.tsx';

export function ObjectsSection() {
  const context = useViewContext();
  const [compared, setCompared] = useState(false);
  // The extra action flips with `compared`: first it offers to add with 'add', and after one
  // choice it offers to remove with 'remove'.
  const actions = objectLinkActions(context, 'https://zelvora.example/product/relay/', 'ماژول رله', {
    beforeShare: {
      label: compared ? 'حذف از مقایسه' : 'افزودن به مقایسه',
      icon: compared ? 'remove' : 'add',
      // Setting the state renders the section again, which builds the list with the new label and
      // icon for both places.
      onSelected: () => setCompared(!compared),
    },
  });
  return (
    <>
      <Specimen title="دکمهٔ گزینه‌ها" row>
        <ZvObjectMenuButton actions={() => actions} tooltip="گزینه‌های محصول" />
      </Specimen>
      <Specimen title="نگه‌داشتن، کلیک راست یا کلید منو">
        <ZvObjectRegion actions={actions} feedback={() => undefined}>
          <Card>
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: stands for an object that can be reached by keys */}
            <div tabIndex={0} style={{ padding: 32 }}>
              ماژول رله
            </div>
          </Card>
        </ZvObjectRegion>
      </Specimen>
    </>
  );
}
