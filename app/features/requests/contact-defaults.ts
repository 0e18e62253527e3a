import { type JsonObject, objectMap, textForm } from '../../base/json.ts';

/** Whom the shop answers: asked for at the end of every form. */
export const contactKeys: readonly string[] = ['contact_name', 'mobile', 'email', 'company'];

/** What the account knows of the shopper, by the keys that forms use. */
export function contactDefaults(profile: JsonObject): JsonObject {
  const billing = objectMap(profile.billing);
  return {
    contact_name: `${textForm(profile.first_name)} ${textForm(profile.last_name)}`.trim(),
    mobile: textForm(billing.phone),
    email: textForm(billing.email ?? profile.email),
    company: textForm(billing.company),
  };
}
