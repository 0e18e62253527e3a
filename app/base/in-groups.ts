/** More at once would keep what the shopper waits for from a weak line. */
const mostAtOnce = 4;

/** Limited concurrency: reads a few at a time, and gives all answers in order. The first failure ends it. */
export async function inGroups<T, Answer>(
  items: readonly T[],
  read: (item: T) => Promise<Answer>,
): Promise<readonly Answer[]> {
  const answers: Answer[] = [];
  while (answers.length < items.length) {
    const group = items.slice(answers.length, answers.length + mostAtOnce);
    answers.push(...(await Promise.all(group.map(read))));
  }
  return answers;
}
