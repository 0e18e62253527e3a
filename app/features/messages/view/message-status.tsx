import { ZvStatusLabel } from '../../../design/status-label.tsx';

/** The state of a ticket, or the date between messages. */
export function MessageStatus({ text }: { text: string }) {
  return <ZvStatusLabel tint="primary">{text}</ZvStatusLabel>;
}
