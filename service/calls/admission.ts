/** Who may be in a call, and with what rights. The media server asks here, too. */
import * as v from "valibot";
import { DAY_MS } from "../../contract/time/durations";
import { isSignedIn } from "../accounts/sessions";
import { ApiFailure, unlessRefused } from "../failure";
import { requestFor } from "../people/messaging-privacy";
import { checkMayReachAlone } from "../people/one-to-one";
import { mayReach } from "../people/reach";
import { memberAccess } from "../rights/access";
import { voiceRightsOf } from "../rights/channel-rules";
import { otherInDirect } from "../rights/direct";
import { checkTakesPart } from "../rights/holds";
import { refusal } from "../rights/posting-rules";
import type { ConversationRecord } from "../rights/records";
import { isBanned } from "../rights/sanctions";
import type { Service } from "../service";
import { identityOf } from "./media";
import { isMutedIn } from "./mutes";
import { type CallParticipant, callTables } from "./records";
import type { Guest, MediaRights } from "./signalling/guest";

/** It opens nothing once the call's rules don't let its holder in any more, so it may outlast any call. */
const TOKEN_LIFETIME_MS = DAY_MS;

interface Admission {
  conversation: ConversationRecord;
  rights: MediaRights;
}

/** Refuses whoever can't take part in the calls of a conversation. */
export function admit(service: Service, conversationId: string, userId: string): Admission {
  const { conversation, standings } = memberAccess(service, conversationId, userId);
  const { id, orgId, archived, channel } = conversation;
  if (archived) throw refused("This channel is archived");
  if (channel && !channel.voice) throw refused("This channel is for writing only.");
  const other = otherInDirect(id, userId);
  if (other !== null && !mayReach(service, other, userId)) throw refused("You've blocked this person.");
  if (requestFor(service, conversation, userId)) {
    throw refused("You can call each other once your message request is accepted.");
  }
  if (orgId !== null && isBanned(service, "voice-bans", orgId, userId)) throw refusal("voice_banned");
  const { mayConnect, maySpeak } = voiceRightsOf({ conversation, standings }, userId);
  if (!mayConnect) throw refused("You can't join this voice channel.");
  return { conversation, rights: { mayPublish: maySpeak, isMuted: isMutedIn(service, orgId, userId) } };
}

/** For who comes in. Whoever is there already stays when a community begins to ask something of its members. */
export function admitNewcomer(service: Service, conversationId: string, userId: string): ConversationRecord {
  const { conversation } = admit(service, conversationId, userId);
  checkMayReachAlone(service, conversation, userId);
  checkTakesPart(service, memberAccess(service, conversationId, userId));
  return conversation;
}

function refused(message: string): ApiFailure {
  return new ApiFailure(403, "forbidden", message);
}

/** The rights of somebody who is in a call already; null when they can't stay. */
export function currentRights(
  service: Service,
  conversationId: string,
  { userId, deviceId }: CallParticipant,
): MediaRights | null {
  return isSignedIn(service, deviceId)
    ? unlessRefused(() => admit(service, conversationId, userId).rights)
    : null;
}

const tokenForm = v.object({ callId: v.string(), deviceId: v.string(), expiresAt: v.number() });
type MediaToken = v.InferOutput<typeof tokenForm>;

export function mediaToken(service: Service, callId: string, deviceId: string): string {
  const token: MediaToken = { callId, deviceId, expiresAt: service.now() + TOKEN_LIFETIME_MS };
  return service.vault.seal(JSON.stringify(token));
}

/** Null for a token that opens nothing, or nothing any more. */
export function guestWith(service: Service, text: string): Guest | null {
  const token = readToken(service, text);
  const call = token && callTables(service).live.get(token.callId);
  const participant = call?.participants.find(({ deviceId }) => deviceId === token?.deviceId);
  const rights = call && participant && currentRights(service, call.conversationId, participant);
  if (!rights) return null;
  const { userId, deviceId } = participant;
  return {
    room: call.id,
    identity: identityOf(participant),
    name: service.users.get(userId)?.displayName ?? "",
    metadata: JSON.stringify({ userId, deviceId }),
    rights,
  };
}

function readToken(service: Service, text: string): MediaToken | null {
  try {
    const token = v.parse(tokenForm, JSON.parse(service.vault.open(text)));
    return token.expiresAt > service.now() ? token : null;
  } catch {
    return null;
  }
}
