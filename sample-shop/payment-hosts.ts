/** Orders are paid at a bank, under names of its own. */
export const paymentHost = 'pay.zelvora.example';
/** A server of the bank whose certificate nobody trusts. */
export const untrustedPaymentHost = 'old.pay.zelvora.example';
