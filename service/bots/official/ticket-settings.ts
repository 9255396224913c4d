/** Takes the kinds of tickets that a community saves. Older clients leave out the members that they don't know. */
import * as v from "valibot";
import { TICKETS_LIMITS, validateTicketPanels } from "../../../contract/bots/ticket-rules";
import { type PanelRecord, type TicketSettings, ticketSettings } from "../../bot-records/tickets";
import { ApiFailure } from "../../failure";
import { withKeptIds } from "../../kept-ids";
import { refusal } from "../../rights/posting-rules";
import type { Standing } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import { mayCall } from "../speaking";
import { pickedChannel } from "./setting-up";

/**
 * Three cases differ: a string picks something, null clears it, and a member that is left out
 * keeps what was stored, because keepPanels spreads the change over the earlier panel.
 */
const idOrNone = v.optional(v.nullable(v.string()));
/**
 * A client can't set postedMessageId, as the schema drops what it doesn't list. The channel to
 * post in must be present, if only as null, unlike the members that may be left out.
 */
const panel = v.object({
  id: v.optional(v.string()),
  name: v.pipe(v.string(), v.trim()),
  postChannelId: v.nullable(v.string()),
  categoryId: idOrNone,
  logChannelId: idOrNone,
  supportRoleId: idOrNone,
  welcomeMessage: v.optional(v.nullable(v.pipe(v.string(), v.trim()))),
});

/**
 * Shared with the older form of the settings in the routes. At least one ticket must be allowed
 * for each person; zero is refused.
 */
export const ticketChanges = {
  maxOpenPerPerson: v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(TICKETS_LIMITS.open)),
  panels: v.array(panel),
  transcripts: v.boolean(),
};
const settingsBody = v.partial(v.object(ticketChanges));

/**
 * Lies beneath each panel that is saved, so that one without an earlier record still has every
 * member of a PanelRecord.
 */
const NEW_PANEL: Omit<PanelRecord, "id" | "name" | "postChannelId"> = {
  categoryId: null,
  logChannelId: null,
  supportRoleId: null,
  welcomeMessage: null,
  postedMessageId: null,
};

/**
 * Works out the full settings from a partial change and gives them back; it stores nothing itself.
 * If two open tickets are allowed and the change is only { transcripts: true }, the result still
 * allows two and has the same panels.
 */
export function keepTicketSettings(service: Service, standing: Standing, changes: object) {
  const read = v.safeParse(settingsBody, changes);
  if (!read.success) throw new ApiFailure(400, "invalid_settings", "These settings can't be read.");
  const { panels, ...plain } = read.output;
  const known = ticketSettings(service, standing.org.id);
  // Later spreads win. Missing panels spread nothing and keep the stored ones, whereas an empty
  // list is truthy and so goes through keepPanels as a change.
  return { ...known, ...plain, ...(panels && { panels: keepPanels(service, standing, known, panels) }) };
}

/**
 * The list is checked as a whole first, then each panel is laid over the stored one with the same
 * id and checked against it.
 */
function keepPanels(
  service: Service,
  standing: Standing,
  { panels: known }: TicketSettings,
  given: v.InferOutput<typeof panel>[],
): PanelRecord[] {
  const problem = validateTicketPanels(given, TICKETS_LIMITS.panels);
  if (problem) throw new ApiFailure(400, "invalid_settings", problem);
  return withKeptIds(given, known, "pnl").map((changed) => {
    // Undefined for a new panel, which makes checkPanel treat each of its members that isn't null
    // as new.
    const before = known.find(({ id }) => id === changed.id);
    const panel = { ...NEW_PANEL, ...before, ...changed, welcomeMessage: changed.welcomeMessage || null };
    // Undoes the line above for a message that was left out. With "Hi" stored, leaving it out
    // keeps "Hi", while null or a text of spaces, trimmed to nothing, ends as null.
    if (changed.welcomeMessage === undefined) panel.welcomeMessage = before?.welcomeMessage ?? null;
    checkPanel(service, standing, panel, before);
    return panel;
  });
}

/** What was there before may be gone by now; only what is new has to be good. */
function checkPanel(
  service: Service,
  standing: Standing,
  panel: PanelRecord,
  before: PanelRecord | undefined,
): void {
  const { postChannelId, logChannelId, categoryId, supportRoleId } = panel;
  const { categories } = orgTables(service);
  // Null is never new, so clearing a member passes without a check. Without an earlier panel,
  // whatever isn't null is new.
  const isNew = (member: keyof PanelRecord) => panel[member] !== null && panel[member] !== before?.[member];
  // True as well for a category that doesn't exist, since its missing orgId can't equal that of
  // the community.
  const isOtherCategory = categories.get(categoryId ?? "")?.orgId !== standing.org.id;
  if (isNew("categoryId") && isOtherCategory) throw invalidChannel();
  const places = [isNew("postChannelId") && postChannelId, isNew("logChannelId") && logChannelId];
  for (const id of places) {
    if (!id) continue;
    try {
      pickedChannel(service, standing, id);
    } catch (error) {
      // Whatever the reason for refusing a channel, the client gets the one code for tickets.
      // Errors that aren't refusals go on unchanged.
      throw error instanceof ApiFailure ? invalidChannel() : error;
    }
  }
  // Each ticket calls them.
  const call = isNew("supportRoleId") && pickedChannel(service, standing, postChannelId ?? "");
  // False when the role didn't change, so saving a panel again with the role it already had
  // doesn't need the right to call that role.
  if (call && !mayCall(service, call, supportRoleId ?? "")) throw refusal("role_mention_not_allowed");
}

/**
 * Made in one place for the category, the channel to post in and the log channel, so the answer
 * doesn't tell which of them was refused. The caller has to throw it.
 */
function invalidChannel(): ApiFailure {
  const message = "One of the channels can't be used for tickets. Pick another.";
  return new ApiFailure(400, "ticket_channel_invalid", message);
}
