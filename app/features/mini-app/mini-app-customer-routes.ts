const orderDraft = /^[A-Za-z0-9_-]{48}$/;

/** What the shop and a messenger's mini-app pass to each other in addresses. */
export const MiniAppCustomerRoutes = {
  /** Whether a text can be the token of an order that was begun in a messenger. */
  validOrderDraft(token: string): boolean {
    return orderDraft.test(token);
  },
};
