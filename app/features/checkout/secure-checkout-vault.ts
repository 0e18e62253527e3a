import { SecureText } from '../../data/secure-text.ts';

/** Where a checkout keeps its journal. */
export type CheckoutVault = Pick<SecureText, 'read' | 'write'>;

/** The journal in the phone's secure store. */
export class SecureCheckoutVault extends SecureText {}
