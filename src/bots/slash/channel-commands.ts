/** The commands that bots offer in a channel. */
import type { SlashCommand } from "../../../contract/bots/command-records";
import type { Engine } from "../../application/engine/engine";
import { serviceCache } from "../../application/state/service-cache";
import { fetchSlashCommands } from "./slash-commands";

/** Bots may register others at any moment, and nobody tells of it. */
const FRESH_MS = 3000;

export const channelCommands = serviceCache({
  load: loadCommands,
  follows: "communitiesRev",
  freshMs: FRESH_MS,
});

async function loadCommands(engine: Engine, channelId: string): Promise<readonly SlashCommand[]> {
  const orgId = engine.state.get().conversations[channelId]?.orgId;
  return orgId ? await fetchSlashCommands(engine, orgId, channelId) : [];
}
