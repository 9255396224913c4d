/** Channels to choose from, under the names of their categories. */
import { useAppState } from "../../application/state/engine-context";
import { keepUnchanged } from "../../application/state/unchanged";
import type { ChoiceGroup, ChosenKind } from "../../application/ui/lists/choice-kinds";
import { ChannelKindIcon, isPrivateChannel } from "../channels/channel-kinds";
import { useCommunityChannels } from "../channels/channel-lists";
import {
  buildChannelTree,
  type ChannelRow,
  getCommunityCategories,
  listCommunityChannelRows,
} from "../channels/channel-tree";

/**
 * The name used for labels carries a "#", as in "#plans (private)", while rows and chips show an
 * icon in its place.
 */
export const CHANNEL: ChosenKind<ChannelRow> = {
  keyOf: ({ id }) => id,
  nameOf: (channel) => `#${describe(channel)}`,
  look: "list-row",
  row: (channel) => <ChannelName channel={channel} />,
  chip: (channel) => <ChannelName channel={channel} />,
  searchLabel: "Search channels",
  empty: (words) => (words ? "No channels match." : "There is no channel to choose."),
};

/**
 * Shared by the name and the drawn row, so that both mark a private channel in the same words.
 */
function describe(channel: ChannelRow): string {
  return isPrivateChannel(channel) ? `${channel.name} (private)` : channel.name;
}

function ChannelName({ channel }: { channel: ChannelRow }) {
  return (
    <>
      <ChannelKindIcon {...channel} />
      <span className="list-row-name" dir="auto">
        {describe(channel)}
      </span>
    </>
  );
}

/** `isOffered` must stay the same function. */
export function useChannels(
  orgId: string,
  isOffered: (channel: ChannelRow) => boolean,
): ChoiceGroup<ChannelRow>[] {
  // Called for its effect alone; the channels themselves are read from the state below.
  useCommunityChannels(orgId);
  // The groups are built anew on every run, so the second function compares what is in them. Two
  // results count as the same when keepUnchanged hands back the first, and the component isn't
  // drawn again for them.
  return useAppState(
    (state) => {
      // Filtered before the tree is built, so the tree never sees channels that aren't offered.
      const rows = listCommunityChannelRows(state, orgId).filter(isOffered);
      const tree = buildChannelTree(rows, getCommunityCategories(state, orgId), false);
      return tree.map(({ key, title, channels }) => ({ key, title, items: channels }));
    },
    (one, other) => keepUnchanged(one, other) === one,
  );
}
