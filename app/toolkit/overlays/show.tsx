/*
 * What opens over a page, for views of the first screen: the code of a dialog, a sheet or a menu is fetched with the
 * first one that opens.
 */
import type { PageStackController } from '../pages/page-stack.ts';

export const showDialog: typeof import('./dialog.tsx').showDialog = async (...dialog) =>
  (await import('./dialog.tsx')).showDialog(...dialog);

export const showSheet: typeof import('./sheet.tsx').showSheet = async (stack, sheet) =>
  (await unlessCovered(stack, import('./sheet.tsx')))?.showSheet(stack, sheet);

export const showPopup: typeof import('./popup.tsx').showPopup = async (stack, popup) =>
  (await unlessCovered(stack, import('./popup.tsx')))?.showPopup(stack, popup);

export const showMenu: typeof import('./menu.tsx').showMenu = async (stack, menu) =>
  (await unlessCovered(stack, import('./menu.tsx')))?.showMenu(stack, menu);

/** A menu of one page has no place over another that has opened meanwhile, nor over itself after a second tap. */
async function unlessCovered<Code>(
  stack: PageStackController,
  code: Promise<Code>,
): Promise<Code | undefined> {
  const { top } = stack;
  const fetched = await code;
  return stack.top === top || !top.isActive ? fetched : undefined;
}
