/*
 * Draws a messenger's mark at the given size: a shape of its own for Telegram, a chat bubble for
 * all others.
 */
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { NativeMessenger } from '../native-messenger.ts';

export function MessengerIcon({ messenger, size }: { messenger: NativeMessenger; size: number }) {
  if (messenger !== NativeMessenger.telegram) return <Icon name="chat_bubble" size={size} />;
  // Hidden from screen readers, so the name must stand beside it.
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} fill="currentColor" aria-hidden="true">
      <path d="M12 2a10 10 0 1 0 0 20 10 10 0 0 0 0-20zm4.9 6.1-1.7 8.4c-.1.6-.5.7-1 .5l-2.6-2-1.2 1.2c-.2.2-.3.3-.6.3l.2-2.7 4.9-4.4c.2-.2 0-.3-.3-.1l-6 3.8-2.6-.8c-.6-.2-.6-.6.1-.8l10-3.9c.5-.2.9.1.8.5z" />
    </svg>
  );
}
