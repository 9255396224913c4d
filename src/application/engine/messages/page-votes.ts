/** The votes that come with a page of the history. A poll may have thousands: they are counted together. */
import { readMessagePayload } from "../../../../contract/messages/message-payload";
import type { ServerMessage } from "../../../../contract/messages/message-records";
import { withVotes } from "../../messages/message-changes";
import type { Vote } from "../../messages/rich/polls";
import type { Engine } from "../engine";
import { changeMessage } from "./message-status";
import { isOvertaken } from "./newest-change";

/** Answers the other changes, which take their way one by one. */
export async function countVotes(
  engine: Engine,
  changes: readonly ServerMessage[],
): Promise<ServerMessage[]> {
  const votes = new Map<string, Vote[]>();
  const others: ServerMessage[] = [];
  for (const change of changes) {
    const { senderUserId: voterId, serverTs: time, conversationId } = change;
    // The user's own may still be under way.
    const mayBeCounted = change.payload.type === "vote" && voterId !== engine.device.userId;
    const payload = mayBeCounted ? readMessagePayload(change.payload) : null;
    const target = payload?.target ? await engine.store.message(payload.target) : null;
    if (!payload || target?.conversationId !== conversationId) others.push(change);
    else if (!isOvertaken(engine, payload, voterId, time)) {
      const cast = votes.get(target.id) ?? [];
      const { choices, anonymous } = payload;
      cast.push({ voterId, choices, anonymous, time });
      votes.set(target.id, cast);
    }
  }
  for (const [id, cast] of votes) await changeMessage(engine, id, (message) => withVotes(message, cast));
  return others;
}
