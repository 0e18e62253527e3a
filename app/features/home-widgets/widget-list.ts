/** The lists of one person, in the order in which they are offered. */
export const widgetLists = ['orders', 'favorites', 'cart'] as const;
export type WidgetList = (typeof widgetLists)[number];
