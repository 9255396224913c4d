/** The front page as each visitor sees it. Cards that are hidden, and what lies behind closed doors, stay out of it. */
import type { LobbySectionKey, LobbySettings } from "../../contract/communities/lobby-records";
import { signedInUser } from "../accounts/sessions";
import { tellOtherDevices } from "../other-devices";
import { countPeople } from "../rights/org-members";
import { standingIn } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeBoards } from "./boards";
import { describeLive, describeMainChannels } from "./channels";
import { describePosts } from "./feed";
import { describeRoleChoice, describeRulesChannel } from "./first-steps";
import { describeGiveaways } from "./giveaways";
import { lobbyOf, lobbyTables, seenAt } from "./lobby-records";
import { countOnline, describeLeaders } from "./people";
import { type Visitor, visitorOf } from "./visitor";

export function lobbyViewRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/lobby": (call) => {
      const { user } = signedInUser(service, call);
      return describeLobby(service, visitorOf(service, call.param("org"), user.id));
    },

    "POST /v1/orgs/:org/lobby/seen": (call) => {
      const { user, session } = signedInUser(service, call);
      const orgId = standingIn(service, call.param("org"), user.id).org.id;
      const known = seenAt(service, orgId, user.id);
      if (known !== null) return { seen: true, seenAt: known };
      const record = { id: `${orgId}:${user.id}`, orgId, userId: user.id, seenAt: service.now() };
      lobbyTables(service).seen.put(record);
      tellOtherDevices(service, user.id, session, { t: "org.updated" });
      return { seen: true, seenAt: record.seenAt };
    },
  };
}

function describeLobby(service: Service, visitor: Visitor) {
  const { org, userId, canEdit } = visitor;
  const { id, name, photoRev, bannerRev, accent } = org;
  const { settings, rev } = lobbyOf(service, id);
  const seen = seenAt(service, id, userId);
  const shown = (key: LobbySectionKey) => canEdit || isShown(settings, key);
  const mainChannels = describeMainChannels(service, visitor, settings.mainChannelIds);
  return {
    community: {
      id,
      name,
      photoRev,
      bannerRev,
      accent,
      memberCount: countPeople(service, id),
      onlineCount: countOnline(service, id),
    },
    settings: canEdit ? settings : shownSettings(settings, visitor),
    rev,
    canEdit,
    seen: seen !== null,
    seenAt: seen,
    mainChannels: shown("main_channels") ? mainChannels : [],
    mainChannelsPicked: settings.mainChannelIds.length > 0,
    whoRunsIt: shown("who_runs_it") ? describeLeaders(service, visitor) : [],
    liveNow: shown("live_now") ? describeLive(service, visitor) : [],
    rules: shown("rules") ? describeRulesChannel(service, visitor) : null,
    links: shown("links") ? org.links : [],
    pickRoles: shown("pick_roles") ? describeRoleChoice(service, visitor) : { prompts: [], answered: [] },
    leaderboards: shown("leaderboard") ? describeBoards(service, visitor, settings.leaderboards) : [],
    giveaways: shown("giveaways") ? describeGiveaways(service, visitor) : [],
    feed: shown("feed") ? describePosts(service, id) : [],
  };
}

function isShown({ sections }: LobbySettings, key: LobbySectionKey): boolean {
  return sections.some((section) => section.key === key && section.shown);
}

/** What is being prepared is for those who prepare it. */
function shownSettings(settings: LobbySettings, { channels }: Visitor): LobbySettings {
  const isOpen = (channelId: string) => channels.some(({ id }) => id === channelId);
  return {
    ...settings,
    buttons: settings.buttons.filter(({ channelId }) => channelId === null || isOpen(channelId)),
    about: isShown(settings, "about") ? settings.about : null,
    faq: isShown(settings, "faq") ? settings.faq : [],
    mainChannelIds: settings.mainChannelIds.filter(isOpen),
  };
}
