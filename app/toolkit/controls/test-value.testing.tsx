import { type ReactNode, useState } from 'react';

/** Keeps the value of a control, as a screen would, and notes each new one in `log`. For tests. */
export function WithValue<T>({
  start,
  log,
  children,
}: {
  start: T;
  log?: T[];
  children: (value: T, change: (value: T) => void) => ReactNode;
}) {
  const [value, setValue] = useState(start);
  return children(value, (next) => {
    log?.push(next);
    setValue(next);
  });
}
