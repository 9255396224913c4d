import { Answer } from "./http";
import { inTurns } from "./turns";

/** So many are put into one text: a single one for all would take long by itself. */
const PIECE = 100;

/**
 * An answer that is nothing but a list of this name. To describe and write down thousands of things takes long, so it is
 * done piece by piece: others are served in between, and may change what is still to come. `describe` looks at each thing,
 * and at the right to see it, as it is by then; what it answers null for is left out.
 */
export async function answerList<Item>(
  name: string,
  items: readonly Item[],
  describe: (item: Item) => object | null,
): Promise<Answer> {
  const pieces: Buffer[] = [];
  let texts: string[] = [];
  const write = () => {
    if (texts.length > 0) pieces.push(Buffer.from((pieces.length > 0 ? "," : "") + texts.join()));
    texts = [];
  };
  for await (const item of inTurns(items)) {
    const described = describe(item);
    if (described) texts.push(JSON.stringify(described));
    if (texts.length === PIECE) write();
  }
  write();
  return Answer.writtenJson(Buffer.concat([Buffer.from(`{"${name}":[`), ...pieces, Buffer.from("]}")]));
}
