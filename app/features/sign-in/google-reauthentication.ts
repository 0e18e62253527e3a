/** Where a fresh proof of the Google account failed; holds nothing private. */
export interface ReauthenticationFailure {
  readonly stage: 'challenge' | 'google' | 'verify' | 'storage';
  readonly code: string;
}
