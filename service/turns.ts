/** Long work is done in turns: however much of it is under way, others are served after each piece. */
const waiting: (() => void)[] = [];

/** So much may be done at a time. */
export const PIECE_MS = 10;

/** Only one new connection comes in with each round of the event loop, and hundreds may have been opened at once. */
const ROUNDS = 50;

/** Resolves when it is this piece's turn. */
export function nextTurn(): Promise<void> {
  return new Promise((begin) => {
    if (waiting.push(begin) === 1) setImmediate(giveTurn);
  });
}

function giveTurn(round = 1): void {
  if (round < ROUNDS) {
    setImmediate(giveTurn, round + 1);
    return;
  }
  const begin = waiting.shift();
  if (waiting.length > 0) setImmediate(giveTurn);
  begin?.();
}

/** Gives things one by one, with which there may be much to do: others are served after each piece. */
export async function* inTurns<Item>(items: Iterable<Item> | AsyncIterable<Item>): AsyncGenerator<Item> {
  let began = performance.now();
  for await (const item of items) {
    yield item;
    if (performance.now() - began < PIECE_MS) continue;
    await nextTurn();
    began = performance.now();
  }
}
