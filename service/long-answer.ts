import { signedInUser } from "./accounts/sessions";
import { Answer, type Call, checkWaits } from "./http";
import type { Service } from "./service";
import { inTurns, nextTurn } from "./turns";

/** So many are put into one text: a single one for all would take long by itself. */
const PIECE = 100;

/**
 * An answer that is nothing but a list of this name. To describe and write down thousands of things takes long, so it is
 * done piece by piece: others are served in between, and may change what is still to come. `describeAll` looks at each
 * thing, and at the right to see it, only when its turn comes, and goes through ids where there may be thousands: all
 * their records would fill the memory. It gives null for what is left out, so that others have their turn there as well.
 * Each person gets one list at a time, and nothing is done for who has hung up.
 */
export function answerList(
  service: Service,
  call: Call,
  name: string,
  describeAll: (userId: string) => Iterable<object | null> | AsyncIterable<object | null>,
): Promise<Answer> {
  return afterEarlier(signedInUser(service, call).user.id, async () => {
    checkWaits(call);
    const pieces: Buffer[] = [];
    let texts: string[] = [];
    const write = () => {
      if (texts.length > 0) pieces.push(Buffer.from((pieces.length > 0 ? "," : "") + texts.join()));
      texts = [];
    };
    // The session may have ended meanwhile.
    const { user } = signedInUser(service, call);
    for await (const described of inTurns(describeAll(user.id))) {
      checkWaits(call);
      if (described) texts.push(JSON.stringify(described));
      if (texts.length === PIECE) write();
    }
    write();
    return Answer.writtenJson(Buffer.concat([Buffer.from(`{"${name}":[`), ...pieces, Buffer.from("]}")]));
  });
}

/** The end of the latest work for each person. */
const latest = new Map<string, Promise<void>>();

function afterEarlier<Result>(userId: string, work: () => Promise<Result>): Promise<Result> {
  // Much of it may be short, and would follow without a break.
  const result = latest.get(userId)?.then(nextTurn).then(work) ?? work();
  const leave = () => {
    if (latest.get(userId) === end) latest.delete(userId);
  };
  const end = result.then(leave, leave);
  latest.set(userId, end);
  return result;
}
