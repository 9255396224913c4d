/** What a conversation holds, one kind at a time. */
import { type ReactNode, useMemo, useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { useAppState, useServerFeature } from "../../../application/state/engine-context";
import { CountMark } from "../../../application/ui/count-mark";
import { Tabs } from "../../../application/ui/tabs";
import { usePinnedMessages } from "../collections/use-message-collection";
import {
  collectConversationLinks,
  collectConversationMedia,
  type GalleryLink,
} from "../gallery/gallery-items";
import type { PanelProps } from "../panel-place";
import { FilesTab, MediaTab } from "./file-tabs";
import { LinksTab } from "./links-tab";
import { PinsTab } from "./pins-tab";
import { ThreadsList } from "./threads-list";
import "./details-tabs.css";

/**
 * The keys are the ids of the tabs. A new one also needs a place in detailsTabsFor and a branch in
 * DetailsTabs.
 */
const LABELS = {
  members: "Members",
  media: "Media",
  pins: "Pins",
  threads: "Threads",
  links: "Links",
  files: "Files",
};
export type DetailsTab = keyof typeof LABELS;

/**
 * The order returned is the order on screen, and the first tab is the one open at the start. Voice
 * is tested before the forum format, so a voice channel gets its members alone whatever its format
 * says.
 */
function detailsTabsFor({
  type,
  format,
  voice,
}: Pick<Conversation, "type" | "format" | "voice">): readonly DetailsTab[] {
  if (type === "DM") return ["media", "pins", "links", "files"];
  if (voice) return ["members"];
  // Groups and forums have all tabs but the one for threads.
  if (type === "GROUP" || format === "forum") return ["members", "media", "pins", "links", "files"];
  return ["members", "media", "pins", "threads", "links", "files"];
}

interface DetailsTabsProps extends Pick<PanelProps, "conversation" | "section"> {
  /** What the tab of the members shows. */
  members: ReactNode;
}

/**
 * One array for all renders. A fresh [] each time would look like new items to the useMemo calls
 * below, and they would collect again at every render.
 */
const NOTHING: readonly never[] = [];

export function DetailsTabs({ conversation, section, members }: DetailsTabsProps) {
  const tabs = detailsTabsFor(conversation);
  // Read at the first render only: media for a direct message, members for the rest.
  const [chosen, setChosen] = useState<DetailsTab>(tabs[0] ?? "members");
  // Without an entry for this conversation there are no items, so the links tab starts empty.
  const items = useAppState(({ messages }) => messages[conversation.id]?.items) ?? NOTHING;
  const links = useMemo(() => collectConversationLinks(items), [items]);
  // The links are collected once here and serve both the number on the tab and its content. A tab
  // missing from the counts gets 0.
  const counts = useCounts(conversation, links);
  return (
    <>
      <div className="details-tabs">
        <Tabs
          label="Details"
          tabs={tabs.map((id) => ({
            id,
            label: LABELS[id],
            mark: <CountMark count={counts[id] ?? 0} />,
          }))}
          chosen={chosen}
          onChoose={setChosen}
        />
      </div>
      {chosen === "members" && members}
      {chosen === "media" && <MediaTab conversation={conversation} />}
      {chosen === "pins" && <PinsTab conversation={conversation} />}
      {chosen === "threads" && <ThreadsList conversation={conversation} section={section} />}
      {chosen === "links" && <LinksTab conversation={conversation} links={links} />}
      {chosen === "files" && <FilesTab conversation={conversation} />}
    </>
  );
}

/** Of what comes page by page nobody knows the whole number. */
function useCounts(
  { id, memberCount }: Conversation,
  links: readonly GalleryLink[],
): Partial<Record<DetailsTab, number>> {
  // When the server hands out collections in pages, pins, media and files are left without a
  // number. The hooks that count them run all the same, which is why the early return stands below
  // them.
  const isPaged = useServerFeature("message-collections");
  const items = useAppState(({ messages }) => messages[id]?.items) ?? NOTHING;
  const gallery = useMemo(() => collectConversationMedia(items), [items]);
  const pins = usePinnedMessages(id).length;
  const known = { members: memberCount, links: links.length };
  if (isPaged) return known;
  // Threads are in neither result, so their tab gets 0 in both cases.
  return { ...known, pins, media: gallery.media.length, files: gallery.files.length };
}
