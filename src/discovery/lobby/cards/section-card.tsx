/*
 * Draws one card of the lobby, chosen by its section key. The section's status is worked out from
 * the view, and a card that is "ok" gets its content from a table of components, which take no
 * props and read the lobby's context themselves. Any other status hides the card, except while the
 * page is being edited: then a text for the empty section stands there, with a button for its
 * action if it has one.
 */
import type { ComponentType } from "react";
import type { LobbySectionKey } from "../../../../contract/communities/lobby-records";
import { useLobby } from "../lobby-context";
import { lobbySectionStatus } from "../lobby-view";
import { LiveRooms, MainChannels, RulesLink } from "./channel-cards";
import { LobbyCard } from "./lobby-card";
import { LOBBY_SECTIONS, runLobbyAction } from "./lobby-sections";
import { Leaderboard, Leaders } from "./people-cards";
import { OwnRoles } from "./role-picker";
import { About, CommunityLinks, Feed, Giveaways, Questions } from "./word-cards";

/**
 * The record must name every section key, so a new section fails the type check until it has a
 * component here.
 */
const CONTENTS: Readonly<Record<LobbySectionKey, ComponentType>> = {
  about: About,
  main_channels: MainChannels,
  live_now: LiveRooms,
  giveaways: Giveaways,
  feed: Feed,
  faq: Questions,
  leaderboard: Leaderboard,
  pick_roles: OwnRoles,
  rules: RulesLink,
  who_runs_it: Leaders,
  links: CommunityLinks,
};

/** Members see only cards with something in them. */
export function LobbySectionCard({ sectionKey }: { sectionKey: LobbySectionKey }) {
  const { view, editing } = useLobby();
  const status = lobbySectionStatus(sectionKey, view);
  if (!editing && status !== "ok") return null;
  const Content = CONTENTS[sectionKey];
  return (
    <LobbyCard id={sectionKey} status={status}>
      {status === "ok" ? <Content /> : <LobbyEmptyState sectionKey={sectionKey} />}
    </LobbyCard>
  );
}

function LobbyEmptyState({ sectionKey }: { sectionKey: LobbySectionKey }) {
  // The action needs the editor's state, so without an editor only the text shows.
  const { editor } = useLobby();
  const { emptyText, call } = LOBBY_SECTIONS[sectionKey];
  return (
    <>
      <p>{emptyText}</p>
      {call && editor && (
        <button
          type="button"
          className="button secondary small"
          data-no-drag
          onClick={() => runLobbyAction(sectionKey, editor)}
        >
          {call.label}
        </button>
      )}
    </>
  );
}
