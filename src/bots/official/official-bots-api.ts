/** The service's own bots, which a community turns on and sets up. */
import * as v from "valibot";
import {
  anyObject,
  lenientAbsent,
  orNull,
  record,
  shownName,
  shownWords,
} from "../../../contract/reading/record";
import { ApiError, type ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import type { Engine } from "../../application/engine/engine";
import { serviceCache } from "../../application/state/service-cache";
import { invalidateMemberDisplay } from "../../community/members/member-display";
import { cleanBody } from "../../media/metadata/clean-body";

/**
 * An absent list reads as [], so the window can ask for length and map without a check. Null isn't
 * absent: v.optional lets through undefined, and a null still fails the reading.
 */
const texts = v.optional(v.array(v.string()), []);

/**
 * What the service offers, the same for whichever community asks. Sample and commands may be
 * absent too and then read as "" and [], which the window takes as nothing to show.
 */
const OfficialBotCatalogEntry = record({
  key: v.string(),
  name: shownName,
  tagline: v.string(),
  description: shownWords,
  color: v.string(),
  /** Stands in for its picture. */
  icon: v.string(),
  features: texts,
  /** What it might say. */
  sample: v.optional(v.string(), ""),
  commands: v.optional(v.array(record({ usage: v.string(), description: shownWords })), []),
  available: v.boolean(),
  unavailableReason: orNull(v.string()),
});
/**
 * Shares its name with the schema above: TypeScript keeps types and values apart, and deriving one
 * from the other keeps them in step when a field is added.
 */
type OfficialBotCatalogEntry = v.InferOutput<typeof OfficialBotCatalogEntry>;

/**
 * One community's side of a bot. The name in look is the community's own choice and null without
 * one, while displayName is always there.
 */
const CommunityOfficialBot = record({
  key: v.string(),
  name: shownName,
  available: v.boolean(),
  unavailableReason: orNull(v.string()),
  enabled: v.boolean(),
  /** The user as which it speaks. */
  userId: orNull(v.string()),
  look: record({
    /** What the community calls it. */
    name: orNull(v.string()),
    displayName: shownName,
    photoRev: orNull(v.number()),
  }),
  settings: orNull(anyObject),
  /** Sent back with a change to them: the service refuses one that began before somebody else's. */
  settingsRev: lenientAbsent(v.string()),
  updatedAt: orNull(v.number()),
});
export type CommunityOfficialBot = v.InferOutput<typeof CommunityOfficialBot>;

const CatalogAnswer = record({ bots: v.array(OfficialBotCatalogEntry) });
/**
 * Whether this person may edit comes once for the community, not with each bot.
 */
const CommunityAnswer = record({ canEdit: v.boolean(), bots: v.array(CommunityOfficialBot) });
/**
 * The answer to a change of the bot, its picture included, which is why changed can treat the
 * three requests alike.
 */
const BotAnswer = record({ bot: CommunityOfficialBot });
const TestAnswer = record({ messageId: v.string(), channelId: v.string() });

/**
 * An outcome other than "ok" or "failed" makes the reading of the whole answer fail, while kind
 * takes any string.
 */
const BotDiagnostics = record({
  enabled: v.boolean(),
  available: v.boolean(),
  reason: orNull(shownWords),
  checkedAt: v.number(),
  checks: v.array(record({ label: shownName, ok: v.boolean(), detail: v.string() })),
  events: v.array(
    record({ id: v.string(), kind: v.string(), outcome: v.picklist(["ok", "failed"]), at: v.number() }),
  ),
});
export type BotDiagnostics = v.InferOutput<typeof BotDiagnostics>;

async function fetchOfficialBotCatalog({ api }: ApiOwner): Promise<OfficialBotCatalogEntry[]> {
  return (await api.json("GET", "/v1/official-bots", CatalogAnswer)).bots;
}

export function fetchCommunityOfficialBots({ api }: ApiOwner, orgId: string) {
  return api.json("GET", path`/v1/orgs/${orgId}/official-bots`, CommunityAnswer);
}

/** What is offered, with what the community has made of it. */
export interface OfferedBot {
  entry: OfficialBotCatalogEntry;
  /** Null while nobody has touched it. */
  bot: CommunityOfficialBot | null;
}

/**
 * Joins the catalog with the community's bots. Both requests start together, and if either fails
 * the load fails, so there is never a list with half of the facts.
 */
async function loadOfficialBots(engine: Engine, orgId: string) {
  const [entries, { canEdit, bots }] = await Promise.all([
    fetchOfficialBotCatalog(engine),
    fetchCommunityOfficialBots(engine, orgId),
  ]);
  // The catalog decides what is listed and in which order. With welcomer and helper in the catalog
  // and just helper in the community, welcomer gets bot: null and helper gets its record. A
  // community bot whose key isn't in the catalog is left out.
  const offered = entries.map((entry): OfferedBot => {
    return { entry, bot: bots.find(({ key }) => key === entry.key) ?? null };
  });
  return { canEdit, offered };
}

/**
 * Kept per community, by orgId. A change of communitiesRev in the app's state makes what is kept
 * out of date, and changed asks for a refresh after a change made here.
 */
export const officialBots = serviceCache({ load: loadOfficialBots, follows: "communitiesRev" });

/**
 * An absent key leaves that part alone. That differs from look: { name: null }, which takes the
 * community's name away.
 */
interface BotChanges {
  enabled?: boolean;
  /** Only what has changed. */
  settings?: object;
  baseRev?: string;
  look?: { name: string | null };
}

/**
 * Resolves with the bot as the service answered, once the list has been loaded again. A caller
 * that waits for it can close its fields and find the new values in place.
 */
export function updateOfficialBot(
  engine: Engine,
  orgId: string,
  key: string,
  changes: BotChanges,
): Promise<CommunityOfficialBot> {
  const place = path`/v1/orgs/${orgId}/official-bots/${key}`;
  return changed(engine, orgId, engine.api.json("PUT", place, BotAnswer, { body: changes }));
}

/**
 * The picture is put through cleanBody before the request starts. If that throws, nothing is sent
 * and changed isn't entered, so there is no reload either.
 */
export async function setOfficialBotAvatar(
  engine: Engine,
  orgId: string,
  key: string,
  picture: Uint8Array,
): Promise<CommunityOfficialBot> {
  const place = path`/v1/orgs/${orgId}/official-bots/${key}/avatar`;
  return changed(engine, orgId, engine.api.json("PUT", place, BotAnswer, await cleanBody(picture)));
}

/**
 * Deleting the picture also answers with the bot, so it takes the same way through changed as the
 * updates do.
 */
export function resetOfficialBotAvatar(
  engine: Engine,
  orgId: string,
  key: string,
): Promise<CommunityOfficialBot> {
  const place = path`/v1/orgs/${orgId}/official-bots/${key}/avatar`;
  return changed(engine, orgId, engine.api.json("DELETE", place, BotAnswer));
}

/** Everybody who looks at the bots sees the change. So they do when it is refused because a bot can't be had any more. */
async function changed(
  engine: Engine,
  orgId: string,
  answer: Promise<v.InferOutput<typeof BotAnswer>>,
): Promise<CommunityOfficialBot> {
  // Kept as a function because both ways out need it, but differently: success waits for it, and a
  // refusal doesn't.
  const reload = () => officialBots(engine).refresh(orgId);
  try {
    const { bot } = await answer;
    // It comes and goes as a member.
    invalidateMemberDisplay(engine, orgId);
    // Waited for, so the caller stays busy until the list shows the change. Otherwise an editor
    // could close and show the old name for a moment.
    await reload();
    return bot;
  } catch (error) {
    // Not waited for, so the error reaches the caller at once and the lock follows when the reload
    // is done. Other errors say nothing new about the list, which then stays as it is.
    if (isOfficialBotUnavailable(error)) void reload();
    throw error;
  }
}

/**
 * The code is read after instanceof, because a catch can hold anything, such as a network failure
 * that has no code.
 */
function isOfficialBotUnavailable(error: unknown): boolean {
  return error instanceof ApiError && error.code === "official_bot_unavailable";
}

/**
 * Doesn't go through changed: a test message alters neither the bot nor its settings. The answer
 * names the channel that was used.
 */
export function testWelcomerBot({ api }: ApiOwner, orgId: string) {
  return api.json("POST", path`/v1/orgs/${orgId}/official-bots/welcomer/test`, TestAnswer);
}

/**
 * Asks the service on each call and keeps nothing, unlike the list in officialBots.
 */
export function fetchBotDiagnostics({ api }: ApiOwner, orgId: string, key: string): Promise<BotDiagnostics> {
  return api.json("GET", path`/v1/orgs/${orgId}/official-bots/${key}/diagnostics`, BotDiagnostics);
}
