/*
 * Tests the rules for names and consent, and the reading of the shop's policy, on plain values
 * without a shop or a screen. Two small factories vary one name while the other name and the
 * consent stay valid, so a failing case points to one rule.
 */
import { describe, expect, test } from 'vitest';
import { RegistrationIdentity, RegistrationIdentityPolicy } from './registration-identity.ts';

const name = (username: string) => new RegistrationIdentity(username, 'سارا', true);
const shown = (displayName: string) => new RegistrationIdentity('sara', displayName, true);

describe('a new shopper is called', () => {
  // The longest has 1 + 59 = 60 characters; the padded one passes because it is trimmed before its
  // shape is tested.
  test.each(['abc', `a${'b'.repeat(59)}`, 'A.b_c-9', '  sara  '])('%j', (username) => {
    expect(name(username).isValid).toBe(true);
  });

  test.each(['ab', `a${'b'.repeat(60)}`, '9ab', '_ab', '.ab', 'sa ra', 'سارا'])('never %j', (username) => {
    expect(name(username).usernameError).toContain('۳ تا ۶۰ نویسه');
  });

  // Length counts code points: 80 emoji are 160 UTF-16 units and still pass. A zero-width
  // non-joiner may stand inside a name, but cannot make up a whole one.
  test.each([
    ['سارا\u200cسادات', undefined],
    [`\u200b${'\ufeff'.repeat(60)}سارا`, undefined], // judged at once, not after hours
    ['😀'.repeat(80), undefined],
    ['😀'.repeat(81), 'نام نمایشی می‌تواند تا ۸۰ نویسه باشد.'],
    [' \u200d\u200c\ufeff ', 'نامی را که می‌خواهید نمایش داده شود وارد کنید.'],
    ['<b>سارا', 'نام نمایشی را بدون برچسب یا نشانه‌های کنترلی وارد کنید.'],
    ['سارا\u200f', 'نام نمایشی را بدون برچسب یا نشانه‌های کنترلی وارد کنید.'],
    ['سا\u0007را', 'نام نمایشی را بدون برچسب یا نشانه‌های کنترلی وارد کنید.'],
  ])('to others %j', (displayName, error) => {
    expect(shown(displayName).displayNameError).toBe(error);
  });
});

test('the shop is told trimmed names, and none without the consent to go without a password', () => {
  expect(new RegistrationIdentity(' sara ', ' سارا ', true).requestIdentity).toEqual({
    username: 'sara',
    display_name: 'سارا',
    credential_policy: 'otp_only',
    passwordless_consent: true,
  });
  // Both names are valid here, so the missing consent alone makes the getter throw.
  const undecided = new RegistrationIdentity('sara', 'سارا', false);
  expect(() => undecided.requestIdentity).toThrow('invalid_registration_identity');
  expect(String(undecided)).toBe('RegistrationIdentity([redacted], valid: false)');
});

const policy = {
  credential_policy: 'otp_only',
  passwordless_consent_required: true,
  fields: ['display_name', 'username'],
};
// Extra members are ignored, but a doubled username fails although the list has the right length.
test.each([
  [policy, true],
  [{ ...policy, more: 1 }, true],
  [{ ...policy, credential_policy: 'password' }, false],
  [{ ...policy, passwordless_consent_required: 'true' }, false],
  [{ ...policy, fields: ['username'] }, false],
  [{ ...policy, fields: ['username', 'username'] }, false],
  [{ ...policy, fields: ['username', 'display_name', 'age'] }, false],
  [null, false],
])('what the shop asks for, %j, is known: %s', (value, isKnown) => {
  expect(RegistrationIdentityPolicy.tryParse(value) !== undefined).toBe(isKnown);
});
