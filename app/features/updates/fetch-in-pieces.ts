/** So many attempts in a row may bring nothing. */
const mostFruitless = 3;

interface FileInPieces {
  /** Goes on where the last attempt ended; fails when the line breaks off. */
  readonly attempt: () => Promise<void>;
  /** How much has arrived. Fails when the file is not wanted any more. */
  readonly length: () => Promise<number>;
}

/** Repeats a resumable download on a weak line, as long as more of the file comes now and then. */
export async function fetchInPieces({ attempt, length }: FileInPieces): Promise<void> {
  let most = 0;
  for (let fruitless = 0; ; ) {
    try {
      await attempt();
      return;
    } catch (error) {
      const arrived = await length();
      fruitless = arrived > most ? 0 : fruitless + 1;
      if (fruitless === mostFruitless) throw error;
      most = Math.max(most, arrived);
    }
  }
}
