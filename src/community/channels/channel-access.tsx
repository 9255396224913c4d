/** For whom a channel is. */
import { Lock } from "lucide-react";
import type { ComponentProps } from "react";
import { ChannelKindIcon, isPrivateChannel } from "./channel-kinds";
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

const PRIVATE: ChannelAccess = { value: "PRIVATE", label: "Private", help: "Only the people added to it." };

const CHANNEL_ACCESS_KINDS: readonly ChannelAccess[] = [
  PUBLIC,
  PRIVATE,
  {
    value: "ANNOUNCEMENT",
    label: "Announcement",
    help: "Everyone it's for is in it; only managers post.",
  },
];

/** One that only a newer version of the app knows counts as public. */
export function accessOfKind(kind: string | null): ChannelAccess {
  return CHANNEL_ACCESS_KINDS.find(({ value }) => value === kind) ?? PUBLIC;
}

export function channelAccessOf(channel: Parameters<typeof isPrivateChannel>[0]): ChannelAccess {
  if (channel.kind === "PRIVATE" || !isPrivateChannel(channel)) return accessOfKind(channel.kind);
  return { ...PRIVATE, help: "Only the roles and members that its permissions name." };
}

/** In a room to talk there is nothing to announce. */
export function accessKindsFor({ voice }: { voice: boolean }): readonly ChannelAccess[] {
  return voice ? CHANNEL_ACCESS_KINDS.filter(({ value }) => value !== "ANNOUNCEMENT") : CHANNEL_ACCESS_KINDS;
}

/** Whoever looks through all channels sees first which of them are closed. */
export function ChannelAccessIcon(channel: ComponentProps<typeof ChannelKindIcon>) {
  if (isPrivateChannel(channel)) return <Lock size={channel.size} aria-hidden />;
  return <ChannelKindIcon {...channel} />;
}
