/** What the service finds by name: people, channels, communities and groups. */
import * as v from "valibot";
import { Conversation } from "../../../contract/conversations/conversation-records";
import { UserSummary } from "../../../contract/people/people-records";
import { orNull, record, shownName } from "../../../contract/reading/record";
import { withQuery } from "../../application/api/path";
import type { Engine } from "../../application/engine/engine";
import { countBucket } from "../../application/signals";

const page = <Item extends v.GenericSchema>(item: Item) =>
  v.optional(record({ items: v.array(item), next: orNull(v.string()) }));

/** With their nickname in a community, if only that has led to them. */
const FoundPerson = v.intersect([UserSummary, record({ nickname: orNull(v.string()) })]);
export type FoundPerson = v.InferOutput<typeof FoundPerson>;

const FoundChannel = v.intersect([Conversation, record({ orgName: orNull(v.string()) })]);
export type FoundChannel = v.InferOutput<typeof FoundChannel>;

const FoundWorkspace = record({ id: v.string(), name: shownName, myRole: orNull(v.string()) });
export type FoundWorkspace = v.InferOutput<typeof FoundWorkspace>;

const DirectoryResults = record({
  people: page(FoundPerson),
  channels: page(FoundChannel),
  workspaces: page(FoundWorkspace),
  groups: page(Conversation),
});
export type DirectoryResults = v.InferOutput<typeof DirectoryResults>;
export type DirectoryType = keyof DirectoryResults;

const DirectoryAnswer = record({ results: DirectoryResults });

interface DirectoryQuery {
  types: readonly DirectoryType[];
  limit: number;
  cursor?: string;
}

export async function searchDirectory(
  engine: Engine,
  text: string,
  { types, limit, cursor }: DirectoryQuery,
): Promise<DirectoryResults> {
  const place = withQuery("/v1/search", { q: text, types: types.join(), limit, cursor });
  const { results } = await engine.api.json("GET", place, DirectoryAnswer);
  if (!cursor) countSearch(engine, types, results);
  return results;
}

/** How much searches find, but not what for. */
function countSearch(engine: Engine, types: readonly DirectoryType[], results: DirectoryResults): void {
  const [only] = types;
  const scope = types.length === 1 && (only === "people" || only === "channels") ? only : "all";
  const found = Object.values(results).reduce((sum, type) => sum + (type?.items.length ?? 0), 0);
  engine.signals.track("search.performed", { scope, results: countBucket(found) });
}
