/** Changing a front page. Of two people who edit it at once, the second hears of the first before anything is lost. */
import * as v from "valibot";
import {
  LOBBY_BACKGROUNDS,
  LOBBY_BANNER_HEIGHTS,
  LOBBY_CARD_STYLES,
  LOBBY_FONTS,
  LOBBY_LAYOUTS,
  LOBBY_LEADERBOARDS,
  LOBBY_LIMITS,
  LOBBY_SECTION_KEYS,
  LOBBY_TITLE_ALIGNMENTS,
  type LobbySettings,
} from "../../contract/communities/lobby-records";
import { integer, list, lowerCaseColour } from "../../contract/reading/record";
import { ApiFailure } from "../failure";
import { withKeptIds } from "../kept-ids";
import { visibleName, visibleWords } from "../names";
import { log } from "../rights/activity-log";
import { nameChanges } from "../rights/change-names";
import { announceOrg } from "../rights/org-members";
import type { Standing } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeFeed } from "./feed";
import { type LobbyRecord, lobbyOf, lobbyTables } from "./lobby-records";
import { editedOrg } from "./rights";
import { LOBBY_TEMPLATES, withTemplate } from "./templates";

const words = (longest: number) => v.pipe(visibleWords, v.maxLength(longest));
/**
 * The length is counted after trimming. Text of nothing but spaces becomes null, so an emptied
 * field is stored as unset.
 */
const wordsOrNull = (longest: number) =>
  v.nullable(
    v.pipe(
      v.string(),
      v.trim(),
      v.maxLength(longest),
      v.transform((text) => text || null),
    ),
  );
const isHttps = (url: string) => /^https:\/\/\S+$/i.test(url) && URL.canParse(url);
const isUnique = (values: readonly string[]) => new Set(values).size === values.length;
const { tagline, about, buttons, buttonLabel, url, mainChannels, faq, question, answer } = LOBBY_LIMITS;

/**
 * A button leads to a channel or to a link and needs at least one of them. If both are sent, the
 * channel wins and the link is dropped.
 */
const buttonBody = v.pipe(
  v.object({
    label: v.pipe(visibleName, v.maxLength(buttonLabel)),
    channelId: v.nullish(v.string(), null),
    url: v.nullish(v.pipe(v.string(), v.trim(), v.maxLength(url), v.check(isHttps)), null),
  }),
  v.check((button) => button.channelId !== null || button.url !== null),
  v.transform(({ label, channelId, url }) => ({ label, url: channelId === null ? url : null, channelId })),
);

/**
 * Everything but the revision may be left out, and what isn't sent keeps its saved value. Sections
 * have to come complete: known keys, the full number and no repeats together mean that each key is
 * there exactly once.
 */
const changesBody = v.object({
  rev: integer,
  enabled: v.optional(v.boolean()),
  tagline: v.optional(wordsOrNull(tagline)),
  buttons: v.optional(list(buttonBody, buttons)),
  about: v.optional(wordsOrNull(about)),
  mainChannelIds: v.optional(
    v.pipe(
      list(v.string(), mainChannels),
      v.check((values) => isUnique(values)),
    ),
  ),
  faq: v.optional(
    list(v.object({ id: v.optional(v.string()), question: words(question), answer: words(answer) }), faq),
  ),
  showWhoRunsIt: v.optional(v.boolean()),
  look: v.optional(
    v.partial(
      v.object({
        layout: v.picklist(LOBBY_LAYOUTS),
        accent: v.union([v.literal("auto"), lowerCaseColour]),
        background: v.picklist(LOBBY_BACKGROUNDS),
        cards: v.picklist(LOBBY_CARD_STYLES),
        font: v.picklist(LOBBY_FONTS),
        bannerHeight: v.picklist(LOBBY_BANNER_HEIGHTS),
        title: v.picklist(LOBBY_TITLE_ALIGNMENTS),
      }),
    ),
  ),
  sections: v.optional(
    v.pipe(
      v.array(
        v.object({
          key: v.picklist(LOBBY_SECTION_KEYS),
          shown: v.boolean(),
          column: v.picklist(["main", "side"]),
        }),
      ),
      v.length(LOBBY_SECTION_KEYS.length),
      v.check((sections) => isUnique(sections.map(({ key }) => key))),
    ),
  ),
  leaderboards: v.optional(
    v.pipe(
      v.array(v.picklist(LOBBY_LEADERBOARDS)),
      v.minLength(1),
      v.check((values) => isUnique(values)),
    ),
  ),
});
/**
 * The revision is taken out, since these fields are spread over the settings and it isn't one of
 * them.
 */
type Changes = Omit<v.InferOutput<typeof changesBody>, "rev">;

/**
 * The keys come from the templates themselves, so a new template is accepted without being listed
 * here.
 */
const templateBody = v.object({
  key: v.picklist(Object.keys(LOBBY_TEMPLATES) as (keyof typeof LOBBY_TEMPLATES)[]),
  rev: integer,
});

export function lobbySettingsRoutes(service: Service): Routes {
  const place = "/v1/orgs/:org/lobby";
  return {
    // A community that has never saved gets the first settings with revision 0, and its first save
    // has to name that 0.
    [`GET ${place}/settings`]: (call) => describe(service, lobbyOf(service, editedOrg(service, call).org.id)),

    [`PUT ${place}/settings`]: async (call) => {
      const { rev, ...changes } = await call.json(changesBody);
      // Handed over as a function, so that it runs only after the revision was checked, and on the
      // very record that was checked.
      const change = (lobby: LobbyRecord) => withChanges(service, lobby, changes);
      return save(service, editedOrg(service, call), rev, change, nameChanges(changes));
    },

    [`POST ${place}/template`]: async (call) => {
      const { key, rev } = await call.json(templateBody);
      const change = ({ settings }: LobbyRecord) => withTemplate(settings, LOBBY_TEMPLATES[key]);
      return save(service, editedOrg(service, call), rev, change, `${key} template`);
    },
  };
}

/**
 * Both ways of changing a page end here. If two editors load revision 4, the first save makes it
 * 5, and the second, still naming 4, gets a 409 and has to load again. Nothing is awaited between
 * reading the record and putting the new one, so two saves can't both pass the check.
 */
function save(
  service: Service,
  { org, userId }: Standing,
  rev: number,
  change: (lobby: LobbyRecord) => LobbySettings,
  detail: string,
) {
  const lobby = lobbyOf(service, org.id);
  if (rev !== lobby.rev) {
    throw new ApiFailure(409, "lobby_stale", "Someone else changed the lobby in the meantime.");
  }
  const saved = service.store.together(() => {
    log(service, org.id, userId, { action: "org.lobby", detail });
    // The change may still refuse here, as with a channel from elsewhere. The new record is then
    // not put, and the revision stays as it was.
    const next = { id: org.id, settings: change(lobby), rev: rev + 1, updatedAt: service.now() };
    return lobbyTables(service).lobbies.put(next);
  });
  announceOrg(service, org.id);
  return describe(service, saved);
}

function withChanges(
  service: Service,
  { id: orgId, settings }: LobbyRecord,
  changes: Changes,
): LobbySettings {
  const { look, faq, ...others } = changes;
  // The look is merged field by field, so sending only a font keeps the layout. Lists such as
  // buttons and sections are replaced whole.
  const next: LobbySettings = { ...settings, ...others, look: { ...settings.look, ...look } };
  const known = channelsNamedIn(settings);
  const { conversations } = placeTables(service);
  // Goes through all channels of the result, not only the new ones. Without the exception for
  // those already saved, a deleted channel would block even a change of the tagline.
  for (const id of channelsNamedIn(next)) {
    // One that has gone since may stay until somebody takes it out.
    if (known.includes(id) || conversations.get(id)?.orgId === orgId) continue;
    throw new ApiFailure(400, "invalid_request", "That channel isn't in this community.");
  }
  // Questions that were saved before keep their ids, and others get new ones. When no questions
  // were sent, the saved ones are already in place.
  return faq ? { ...next, faq: withKeptIds(faq, settings.faq, "faq") } : next;
}

/**
 * Covers both places where settings can name a channel. Buttons that lead to a link have null here
 * and add nothing.
 */
function channelsNamedIn({ mainChannelIds, buttons }: LobbySettings): string[] {
  return [...mainChannelIds, ...buttons.flatMap(({ channelId }) => channelId ?? [])];
}

/**
 * Reached only after the caller's right to edit was checked, which is why that answer is fixed
 * here.
 */
function describe(service: Service, { id, settings, rev, updatedAt }: LobbyRecord) {
  return { settings, rev, updatedAt, canEdit: true, feed: describeFeed(service, id) };
}
