/** What somebody may do in a conversation that they see. What each message may hold is in posting-rules.ts. */
import type { Service } from "../service";
import type { Access } from "./access";
import { isRulesChannel } from "./first-steps";
import { moderates } from "./posting-rules";
import type { ChannelSettings, ConversationRecord } from "./records";
import type { Rights } from "./rights";

/** Whether anything may be written in a community's channel. */
export function mayPostIn(
  service: Pick<Service, "store">,
  conversation: ConversationRecord,
  rights: Rights,
): boolean {
  // What stands there is what everybody agrees to.
  if (isRulesChannel(service, conversation))
    return rights.has("workspace.edit") && rights.has("messages.post");
  const isAnnouncing = conversation.channel?.kind === "ANNOUNCEMENT";
  if (isAnnouncing) return rights.has("messages.announce") || moderates(rights);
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
