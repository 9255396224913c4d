/** The cards of a front page: what they are called, and what stands in them while they have nothing to show. */
import type { LobbySectionKey } from "../../../../contract/communities/lobby-records";
import { navigateTo, type Route } from "../../../application/navigation/routes";
import type { EditedCard, LobbyEditorState } from "../editor/use-lobby-editor";

interface Section {
  title: string;
  emptyText: string;
  /** How to fill it. */
  call?: { label: string; opens: "card" | "feed" | { page: Route["workspacePage"] } };
}

export const LOBBY_SECTIONS: Readonly<Record<LobbySectionKey, Section>> = {
  about: {
    title: "About",
    emptyText: "Tell newcomers what this place is about.",
    call: { label: "Write it", opens: "card" },
  },
  main_channels: {
    title: "Main channels",
    emptyText: "Pick the channels people should open first. Until then, the busiest ones show.",
    call: { label: "Pick channels", opens: "card" },
  },
  live_now: { title: "Live now", emptyText: "Voice rooms with people in them show here." },
  giveaways: {
    title: "Giveaways",
    emptyText: "Running giveaways show here once a giveaway bot is running.",
    call: { label: "Open Bots", opens: { page: "bots" } },
  },
  feed: {
    title: "Feed",
    emptyText: "Posts that your apps send to the lobby's feed URL show here.",
    call: { label: "Get a feed URL", opens: "feed" },
  },
  faq: {
    title: "FAQ",
    emptyText: "Answer what newcomers ask most.",
    call: { label: "Add questions", opens: "card" },
  },
  leaderboard: {
    title: "Leaderboard",
    emptyText: "The most active people show here once there's activity.",
  },
  pick_roles: {
    title: "Pick your roles",
    emptyText: "Let people pick roles from your onboarding questions.",
    call: { label: "Set up onboarding", opens: { page: "onboarding" } },
  },
  rules: {
    title: "Rules",
    emptyText: "Point people to your rules channel.",
    call: { label: "Pick a rules channel", opens: { page: "rules" } },
  },
  who_runs_it: { title: "Who runs it", emptyText: "The owner and moderators show here." },
  links: {
    title: "Links",
    emptyText: "Your community's links show here.",
    call: { label: "Add links", opens: { page: "overview" } },
  },
};

export function cardTitle(card: EditedCard): string {
  return card === "top" ? "Top of the page" : LOBBY_SECTIONS[card].title;
}

export function runLobbyAction(key: LobbySectionKey, editor: LobbyEditorState): void {
  const opens = LOBBY_SECTIONS[key].call?.opens;
  if (opens === "card") editor.show({ selected: key });
  else if (opens === "feed") editor.show({ selected: key, tab: "sections" });
  else if (opens) navigateTo({ section: "workspace", workspacePage: opens.page });
}
