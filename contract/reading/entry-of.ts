/** What a table has under a word from outside. Every object has something under "constructor", too. */
export function entryOf<Value>(
  table: Readonly<Record<string, Value>> | undefined,
  word: string,
): Value | undefined {
  return table && Object.hasOwn(table, word) ? table[word] : undefined;
}
