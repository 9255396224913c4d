/** What a front page has to show, worked out from what the service has sent and from the draft laid over it. */
import type {
  LobbyLook,
  LobbySection,
  LobbySectionKey,
  LobbySettings,
  LobbyView,
} from "../../../contract/communities/lobby-records";
import { jsonEqual } from "../../application/ui/settings/json-equal";

/** "empty" waits for those who look after the community, "quiet" for something to happen. */
export type LobbySectionStatus = "ok" | "empty" | "quiet";

const isFilled = (text: string | null) => Boolean(text?.trim());

/** Whether there is something to show, and what it means when there isn't. */
const CONTENT: Readonly<
  Record<LobbySectionKey, [hasContent: (view: LobbyView) => boolean, without: LobbySectionStatus]>
> = {
  about: [({ settings }) => isFilled(settings.about), "empty"],
  faq: [({ settings }) => settings.faq.some(({ question }) => isFilled(question)), "empty"],
  main_channels: [({ mainChannels }) => mainChannels.length > 0, "empty"],
  live_now: [({ liveNow }) => liveNow.length > 0, "quiet"],
  giveaways: [({ giveaways }) => giveaways.length > 0, "quiet"],
  feed: [({ feed }) => feed.length > 0, "quiet"],
  leaderboard: [({ leaderboards }) => leaderboards.some(({ entries }) => entries.length > 0), "quiet"],
  pick_roles: [({ pickRoles }) => pickRoles.prompts.length > 0, "empty"],
  rules: [({ rules }) => rules !== null, "empty"],
  who_runs_it: [({ whoRunsIt }) => whoRunsIt.length > 0, "quiet"],
  links: [({ links }) => links.length > 0, "empty"],
};

export function lobbySectionStatus(key: LobbySectionKey, view: LobbyView): LobbySectionStatus {
  const [hasContent, without] = CONTENT[key];
  return hasContent(view) ? "ok" : without;
}

export type LobbyChannel = LobbyView["mainChannels"][number];

/** As the page will look once the draft is saved. */
export function applyDraftToLobbyView(
  view: LobbyView,
  settings: LobbySettings,
  channels: readonly LobbyChannel[],
): LobbyView {
  const { mainChannelIds, leaderboards } = settings;
  const known = new Map([...channels, ...view.mainChannels].map((channel) => [channel.id, channel]));
  const isPicked = !jsonEqual(mainChannelIds, view.settings.mainChannelIds);
  return {
    ...view,
    settings,
    ...(isPicked && {
      mainChannels: mainChannelIds.flatMap((id) => known.get(id) ?? []),
      mainChannelsPicked: mainChannelIds.length > 0,
    }),
    leaderboards: leaderboards.map(
      (name) => view.leaderboards.find(({ board }) => board === name) ?? { board: name, entries: [] },
    ),
  };
}

/** Only the classic layout has a second column. */
export function splitLobbyColumns(
  sections: readonly LobbySection[],
  layout: LobbyLook["layout"],
): Record<LobbySection["column"], readonly LobbySection[]> {
  if (layout !== "classic") return { main: sections, side: [] };
  const within = (name: LobbySection["column"]) => sections.filter(({ column }) => column === name);
  return { main: within("main"), side: within("side") };
}

/** Nobody has written or chosen anything yet. */
export function isLobbyBare({ settings }: LobbyView): boolean {
  const { tagline, about, buttons, faq, mainChannelIds } = settings;
  const words = [
    tagline,
    about,
    ...buttons.map(({ label }) => label),
    ...faq.map(({ question }) => question),
  ];
  return !words.some(isFilled) && mainChannelIds.length === 0;
}
