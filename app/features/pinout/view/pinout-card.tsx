/*
 * Shows a board as a card that opens and closes, with its sections, its nested groups and a button
 * for the source. Members and Group render each other to walk down the tree: the start is the
 * empty group id, and each group then asks for what names it as parent. One PinoutMemory, made for
 * the product, is handed down through all levels, so that groups and sections store their state
 * under the same prefix.
 */
import { useEffect, useMemo } from 'react';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvCodeFont } from '../../../design/text/code-font.ts';
import type { BoardPinout, PinoutGroup } from '../../../domain/board-pinout.ts';
import type { Preferences } from '../../../platform/platform.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { inLanguage, pinoutLanguage, pinoutWords } from '../pin-texts.ts';
import { PinoutMemory } from '../pinout-memory.ts';
import { Expandable } from './expandable.tsx';
import styles from './pinout-card.module.css';
import { PinoutSectionCard } from './pinout-section-card.tsx';

export interface PinoutCardProps {
  readonly board: BoardPinout;
  readonly preferences: Preferences;
  readonly onOpenSource: (url: string) => Promise<void> | void;
}

/** The pins of a board, sorted as its makers sort them. */
export function PinoutCard({ board, preferences, onOpenSource }: PinoutCardProps) {
  // Made anew only for another product or other preferences; it holds nothing but these and the
  // key prefix.
  const memory = useMemo(
    () => new PinoutMemory(preferences, board.productId),
    [preferences, board.productId],
  );
  const { sourceUrl, sourceLabel } = board;
  // The empty list makes this run after mounting and not on later renders.
  useEffect(() => ZvCodeFont.registerLicense(), []);
  return (
    <Card className={styles.card}>
      <Expandable
        title={pinoutWords('board')}
        icon={<Icon name="developer_board" className={styles.board} />}
        initiallyOpen={memory.isExpanded()}
        onChange={(open) => memory.setExpanded(open)}
      >
        <div className={styles.content}>
          <Members board={board} groupId="" memory={memory} />
          {sourceUrl && (
            <Button
              variant="text"
              className={styles.source}
              icon={<Icon name="open_in_new" size={16} />}
              onClick={() => void onOpenSource(sourceUrl.toString())}
            >
              {sourceLabel || pinoutWords('source')}
            </Button>
          )}
        </div>
      </Expandable>
    </Card>
  );
}

interface MembersProps {
  readonly board: BoardPinout;
  readonly groupId: string;
  readonly memory: PinoutMemory;
}

/** What belongs to a group, or to none: first its sections, then the groups inside. */
function Members({ board, groupId, memory }: MembersProps) {
  // Filtering keeps the order of the board's lists. In the sample, '' gives the section 'main' and
  // the group 'side', 'side' gives the group 'inner', and 'inner' gives the section 'single'. A
  // section or group whose parent is not reached from '' does not show.
  return (
    <>
      {board.sections
        .filter((section) => section.groupId === groupId)
        .map((section) => (
          <PinoutSectionCard key={section.id} section={section} memory={memory} />
        ))}
      {board.groups
        .filter(({ parentId }) => parentId === groupId)
        .map((group) => (
          <Group key={group.id} group={group} board={board} memory={memory} />
        ))}
    </>
  );
}

function Group({ group, board, memory }: Omit<MembersProps, 'groupId'> & { group: PinoutGroup }) {
  const { id } = group;
  const language = pinoutLanguage();
  // Empty when the group has no such text in either language; then no line is rendered for it.
  const purpose = inLanguage(group.function, language);
  return (
    <div>
      <Expandable
        dense
        title={inLanguage(group.name, language)}
        initiallyOpen={memory.isExpanded(id)}
        onChange={(open) => memory.setExpanded(open, id)}
      >
        <div className={styles.group}>
          {purpose !== '' && <ZvProductName text={purpose} className={styles.purpose} />}
          <Members board={board} groupId={id} memory={memory} />
        </div>
      </Expandable>
    </div>
  );
}
