import { expect } from 'vitest';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** Waits until it is known what the account may do. The application asks by itself too, and the later question counts. */
export async function freshProfile(auth: AuthController): Promise<void> {
  const refresh = async () => {
    try {
      await auth.refreshProfile();
      return true;
    } catch {
      return false; // overtaken
    }
  };
  await expect.poll(refresh).toBe(true);
}
