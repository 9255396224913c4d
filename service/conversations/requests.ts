/** Answering people who ask to write. They aren't told of a refusal. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { takePart } from "../people/contacts";
import { openRequest } from "../people/messaging-privacy";
import { memberAccess } from "../rights/access";
import type { ConversationRecord } from "../rights/records";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announceConversation, announceTo } from "./announce";
import { blockPerson } from "./blocks";
import { conversationTables } from "./tables";

const answerBody = v.object({ action: v.picklist(["accept", "decline", "block"]) });

export function requestRoutes(service: Service): Routes {
  return {
    "POST /v1/conversations/:id/request": async (call) => {
      const { action } = await call.json(answerBody);
      const { user } = signedInUser(service, call);
      const { conversation, member } = memberAccess(service, call.param("id"), user.id);
      const request = openRequest(service, conversation, user.id);
      if (!request || request.from === user.id) {
        throw new ApiFailure(409, "no_request", "There is no request to answer here.");
      }
      if (action === "accept") {
        acceptRequest(service, conversation);
        return { ok: true };
      }
      if (action === "block") blockPerson(service, user.id, request.from);
      else {
        conversationTables(service).members.update(member.id, { isHidden: true });
        announceTo(service, conversation.id, [user.id]);
      }
      return { ok: true };
    },
  };
}

export function acceptRequest(service: Service, conversation: ConversationRecord): ConversationRecord {
  const { conversations, members, membersOf } = conversationTables(service);
  const accepted = service.store.together(() => {
    for (const member of membersOf.list({ conversationId: conversation.id })) {
      members.update(member.id, { isHidden: false });
      takePart(service, member);
    }
    return conversations.update(conversation.id, { request: null, updatedAt: service.now() });
  });
  announceConversation(service, conversation.id);
  return accepted;
}
