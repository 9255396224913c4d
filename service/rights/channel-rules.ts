/** What somebody may do in a conversation that they see. What each message may hold is in posting-rules.ts. */
import type { Access } from "./access";
import { moderates } from "./posting-rules";
import type { ChannelSettings } from "./records";
import type { Rights } from "./rights";

/** What may be written at all. */
export function mayPostIn({ kind }: ChannelSettings, rights: Rights): boolean {
  if (kind === "ANNOUNCEMENT") return rights.has("messages.announce") || moderates(rights);
  return rights.has("messages.post");
}

export interface VoiceRights {
  /** Whoever may connect also listens. */
  mayConnect: boolean;
  maySpeak: boolean;
}

/** Outside of communities, everybody in a conversation may take part in its calls. */
export function voiceRightsOf(
  { conversation, standings }: Omit<Access, "member">,
  userId: string,
): VoiceRights {
  const { channel } = conversation;
  if (!channel) return { mayConnect: true, maySpeak: true };
  return channelVoiceRights(channel, standings.at(conversation), userId);
}

export function channelVoiceRights(
  { stage, speakerIds }: ChannelSettings,
  rights: Rights,
  userId: string,
): VoiceRights {
  const isOnStage = !stage || speakerIds.includes(userId) || rights.has("voice.mute_members");
  return { mayConnect: rights.has("voice.connect"), maySpeak: rights.has("voice.speak") && isOnStage };
}
