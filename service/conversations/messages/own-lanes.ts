/** Earlier versions knew only of members that they have messages which nobody else sees, and forgot it when these left. */
import { inPieces } from "../../in-pieces";
import type { Service } from "../../service";
import { departures } from "../forgetting";
import { conversationTables } from "../tables";
import { noteOwnLane } from "./keep-message";

const PIECE = 200;

interface Place {
  conversationId: string;
  onlyFor: string;
}

export async function learnOwnLanes(service: Service): Promise<void> {
  const learned = service.store.table<{ id: string }>("learned-own-lanes");
  if (learned.get("all")) return;
  let known: Place = { conversationId: "", onlyFor: "" };
  await inPieces(service, "Finding what people see alone", () => {
    let place: Place | null = known;
    service.store.together(() => {
      for (let count = 0; place && count < PIECE; count++) place = learnNext(service, place);
      if (!place) learned.put({ id: "all" });
    });
    known = place ?? known;
    return place !== null;
  });
}

/** Steps from lane to lane: the messages in them don't have to be read. Null behind the last. */
function learnNext(service: Service, after: Place): Place | null {
  const [next] = conversationTables(service).history.list({}, { after, limit: 1 });
  if (!next) return null;
  const { conversationId, onlyFor } = next;
  if (onlyFor !== null) {
    noteOwnLane(service, conversationId, onlyFor);
    // It should have gone with the account.
    if (!service.users.get(onlyFor)) departures.begin(service, { id: onlyFor }, 0);
  }
  return { conversationId, onlyFor: onlyFor ?? "" };
}
