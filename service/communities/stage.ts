/** Who may talk on a stage besides the people who look after it. */
import { signedInUser } from "../accounts/sessions";
import { lowerHand } from "../calls/moderation";
import { announceConversation } from "../conversations/announce";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { membershipOf, visibleConversation } from "../rights/access";
import { checkAnswers } from "../rights/rank";
import { demand } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";

const MOST_SPEAKERS = 500;

export function stageRoutes(service: Service): Routes {
  return {
    "PUT /v1/conversations/:id/stage/speakers/:user": (call) =>
      service.store.together(() => {
        const stage = change(service, call, (others, userId) => [...others, userId].slice(-MOST_SPEAKERS));
        lowerHand(service, stage.conversationId, call.param("user"));
        return stage;
      }),
    "DELETE /v1/conversations/:id/stage/speakers/:user": (call) =>
      change(service, call, (speakerIds) => speakerIds),
  };
}

function change(service: Service, call: Call, place: (others: string[], userId: string) => string[]) {
  const { user } = signedInUser(service, call);
  const { conversation, standings } = visibleConversation(service, call.param("id"), user.id);
  const { id, channel, orgId } = conversation;
  const userId = call.param("user");
  const actor = orgId === null ? null : standings.in(orgId);
  if (!channel?.stage || !actor) throw new ApiFailure(400, "invalid_request", "This channel has no stage.");
  demand(standings.at(conversation), "voice.mute_members", "You can't decide who speaks here.");
  if (!membershipOf(service, id, userId)) {
    throw new ApiFailure(404, "not_found", "That person isn't in this channel.");
  }
  const others = channel.speakerIds.filter((speakerId) => speakerId !== userId);
  const speakerIds = place(others, userId);
  if (!speakerIds.includes(userId)) checkAnswers(service, actor, userId);
  conversationTables(service).conversations.update(id, { channel: { ...channel, speakerIds } });
  announceConversation(service, id);
  return { conversationId: id, speakerIds };
}
