/*
 * Draws a fixed header and a notice that this section is not active yet, whatever the state it
 * gets.
 */
import type { AppState } from '../app-state/app-state.ts';
import { ZvEmpty } from '../design/layout.tsx';
import { StoreCollectionHeader } from './store-collection.tsx';

/** The account tab. */
export function AccountScreen(_: { state: AppState }) {
  return (
    <>
      <StoreCollectionHeader title="حساب من" />
      <ZvEmpty icon="person" title="این بخش هنوز فعال نیست" />
    </>
  );
}
