/** The channels that a front page can lead to. */

import { useMemo } from "react";
import type { Engine } from "../../application/engine/engine";
import { useAppState } from "../../application/state/engine-context";
import { goThere } from "../../application/ui/keys/message-boxes";
import { useCommunityChannels } from "../../community/channels/channel-lists";
import { joinCommunityChannel } from "../../community/channels/channels-api";
import type { LobbyChannel } from "./lobby-view";

const NONE: readonly never[] = [];

/** To choose from, while somebody edits the page. */
export function useLobbyChannels(orgId: string): readonly LobbyChannel[] {
  useCommunityChannels(orgId);
  const channels = useAppState(({ communities }) => communities[orgId]?.channels) ?? NONE;
  return useMemo(
    () =>
      channels.map(({ id, name, kind, closed, voice, format }) => ({
        id,
        name,
        kind,
        closed,
        voice,
        format: format === "forum" ? "forum" : "text",
        lastActiveAt: null,
      })),
    [channels],
  );
}

/** Never fails: whoever can't open it is told so and stays. */
export async function openLobbyChannel(engine: Engine, channelId: string): Promise<void> {
  try {
    await goThere(async (goTo) => {
      const isJoined = engine.state.get().conversations[channelId]?.joined;
      if (!isJoined) await joinCommunityChannel(engine, channelId);
      goTo({ section: "home", conversationId: channelId });
    });
  } catch {
    engine.notice("error", "That channel isn't available to you.");
  }
}
