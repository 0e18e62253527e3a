/*
 * Makes up a pending payment with a new random key of 32 hex digits on each call. The bank's page
 * and the return address carry the same key, which ties them together.
 */
import { randomBytes } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { paymentHost, untrustedPaymentHost } from '../payment-hosts.ts';

/** A page of the bank, for those who know its address. */
export function webPayment(): JsonObject {
  const key = randomBytes(16).toString('hex');
  return {
    status: 'pending',
    url: `https://${paymentHost}/pay/${key}`,
    return_url: `https://${buildSettings.storeHost}/checkout/order-received/?payment=${key}`,
    allowed_hosts: [paymentHost, untrustedPaymentHost, buildSettings.storeHost],
  };
}
