/*
 * What opens over a page, for views of the first screen: the code of a dialog, a sheet or a menu is fetched with the
 * first one that opens.
 */

export const showDialog: typeof import('./dialog.tsx').showDialog = async (...dialog) =>
  (await import('./dialog.tsx')).showDialog(...dialog);

export const showSheet: typeof import('./sheet.tsx').showSheet = async (...sheet) =>
  (await import('./sheet.tsx')).showSheet(...sheet);

export const showPopup: typeof import('./popup.tsx').showPopup = async (...popup) =>
  (await import('./popup.tsx')).showPopup(...popup);

export const showMenu: typeof import('./menu.tsx').showMenu = async (...menu) =>
  (await import('./menu.tsx')).showMenu(...menu);
