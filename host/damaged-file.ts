/** SQLite's numbers for a file that is broken, and for one that is no database at all. */
const damaged: readonly (number | undefined)[] = [11, 26];

/** Works on a SQLite file. Where that is damaged, the failure names it and says what to do: SQLite does neither. */
export function onDatabase<T>(file: string, work: () => T): T {
  try {
    return work();
  } catch (error) {
    const { errcode, message } = error as Error & { errcode?: number };
    throw damaged.includes(errcode) ? new DamagedFile(file, message) : error;
  }
}

export class DamagedFile extends Error {
  constructor(file: string, reason: string) {
    super(
      `${file} is damaged (${reason}). Put a good copy in its place, or delete it: the next start makes a new one`,
    );
  }
}
