/** For whom a channel is. */
import { Lock } from "lucide-react";
import type { ComponentProps } from "react";
import { ChannelKindIcon } from "./channel-kinds";
import type { NewChannel } from "./channels-api";

export interface ChannelAccess {
  value: NewChannel["kind"];
  label: string;
  help: string;
}

const PUBLIC: ChannelAccess = {
  value: "PUBLIC",
  label: "Public",
  help: "Anyone it's for can find and join it.",
};

const CHANNEL_ACCESS_KINDS: readonly ChannelAccess[] = [
  PUBLIC,
  { value: "PRIVATE", label: "Private", help: "Only the people added to it." },
  {
    value: "ANNOUNCEMENT",
    label: "Announcement",
    help: "Everyone it's for is in it; only managers post.",
  },
];

/** One that only a newer version of the app knows counts as public. */
export function channelAccessOf(kind: string | null): ChannelAccess {
  return CHANNEL_ACCESS_KINDS.find(({ value }) => value === kind) ?? PUBLIC;
}

/** In a room to talk there is nothing to announce. */
export function accessKindsFor({ voice }: { voice: boolean }): readonly ChannelAccess[] {
  return voice ? CHANNEL_ACCESS_KINDS.filter(({ value }) => value !== "ANNOUNCEMENT") : CHANNEL_ACCESS_KINDS;
}

/** Whoever looks through all channels sees first which of them are closed. */
export function ChannelAccessIcon(channel: ComponentProps<typeof ChannelKindIcon>) {
  if (channel.kind === "PRIVATE") return <Lock size={channel.size} aria-hidden />;
  return <ChannelKindIcon {...channel} />;
}
