/**
 * Keeps messages to be found by the words that they have now. Those of a long text are found out once others have been
 * served; until then, searches look at the text itself.
 */
import { notedWork } from "../../in-pieces";
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { conversationTables } from "../tables";
import { addWords, type Lane, placeOf, removeWords, type Spot } from "./words";

/** A message that isn't found by the words of its text yet. */
interface DueRecord extends Spot {
  /** The message's. */
  id: string;
  /** The text by whose words it still is. */
  before: string;
}

/** What is longer, together with the text before, would keep others waiting. */
const LONGEST_AT_ONCE = 500;

function dueTable({ store }: Pick<Service, "store">) {
  return store.table<DueRecord>("due_words");
}

export const dueWords = notedWork("Finding words", dueTable, (service, due) => {
  if (due.before === "") {
    const message = conversationTables(service).messages.get(due.id);
    addWords(service, due, message?.payload.text ?? "");
    return false;
  }
  removeWords(service, due, due.before);
  dueTable(service).put({ ...due, before: "" });
  return true;
});

/** For each message that is new, changed or cleared, with the text that it had before. */
export function followText(service: Service, message: EventRecord, before = ""): void {
  const { id, serverTs, payload } = message;
  const { text = "" } = payload;
  // When its turn comes, the text counts that it has by then.
  if (dueTable(service).get(id)) return;
  const spot = { place: placeOf(message), serverTs };
  if (before.length + text.length > LONGEST_AT_ONCE) {
    dueWords.begin(service, { id, ...spot, before }, 0);
  } else {
    removeWords(service, spot, before);
    addWords(service, spot, text);
  }
}

/** The times of messages that may have any words. */
export function timesOfDue(service: Service, lane: Lane): number[] {
  return dueTable(service)
    .listBy("place", placeOf(lane))
    .map(({ serverTs }) => serverTs);
}
