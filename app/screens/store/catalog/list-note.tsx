import { useRef } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';

/**
 * A line above the products. When it holds no more, its room stays until another list is asked for, so that no product
 * rises under a finger.
 */
export function ListNote({ text, className }: { text: string | false; className: string | undefined }) {
  const { key } = useHub(({ query }) => query);
  const said = useRef<{ readonly key: string; readonly text: string }>(undefined);
  if (text) said.current = { key, text };
  else if (said.current?.key !== key) said.current = undefined;
  if (!said.current) return null;
  return (
    <p className={className} style={text ? undefined : { visibility: 'hidden' }}>
      {said.current.text}
    </p>
  );
}
