import { beforeEach } from 'vitest';
import { commands } from 'vitest/browser';

declare module 'vitest/browser' {
  interface BrowserCommands {
    restMouse(): Promise<void>;
  }
}

// Where the test before left the mouse, a message could appear under it and wait for it to leave.
beforeEach(() => commands.restMouse());
