import type { BoardPin, PinoutSection } from '../../../domain/pinout-section.ts';

export interface CompactPinDiagramProps {
  readonly section: PinoutSection;
  readonly onSelect: (pin: BoardPin) => void;
  /** In degrees, clockwise; the section's own when none is given. */
  readonly rotation?: number;
  readonly selected?: BoardPin | undefined;
}

/** The pins of one section as they lie on the board. @notAvailable */
export function CompactPinDiagram(_props: CompactPinDiagramProps) {
  return null;
}
