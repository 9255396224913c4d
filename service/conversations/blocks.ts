/** Whose messages don't reach whom. Nobody learns that they are blocked. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { block, blockedBy, countBlocked, hasBlocked, unblock } from "../people/block-records";
import { memberId } from "../rights/access";
import { directId } from "../rights/direct";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announceTo } from "./announce";
import { showDirect } from "./membership";
import { conversationTables } from "./tables";

const MOST_BLOCKED = 5000;

export function blockRoutes(service: Service): Routes {
  return {
    "GET /v1/blocks": (call) => {
      const { user } = signedInUser(service, call);
      return { userIds: [...blockedBy(service, user.id)] };
    },

    "POST /v1/blocks": async (call) => {
      const { userId } = await call.json(v.object({ userId: v.string() }));
      const { user } = signedInUser(service, call);
      if (userId === user.id) throw new ApiFailure(400, "invalid_request", "You can't block yourself.");
      if (!service.users.get(userId))
        throw new ApiFailure(404, "not_found", "That person isn't here any more.");
      if (countBlocked(service, user.id) >= MOST_BLOCKED) {
        throw new ApiFailure(403, "limit_reached", "You can't block more people.");
      }
      blockPerson(service, user.id, userId);
      return { ok: true };
    },

    "DELETE /v1/blocks/:user": (call) => {
      const { user } = signedInUser(service, call);
      const userId = call.param("user");
      if (!hasBlocked(service, user.id, userId)) return { ok: true };
      service.store.together(() => {
        unblock(service, user.id, userId);
        showDirect(service, user.id, userId);
      });
      announceBlock(service, user.id, userId);
      return { ok: true };
    },
  };
}

/** With somebody goes their wish to write. */
export function blockPerson(service: Service, blockerId: string, userId: string): void {
  const { conversations, members } = conversationTables(service);
  const conversationId = directId(blockerId, userId);
  const isAsked = conversations.get(conversationId)?.request?.from === userId;
  service.store.together(() => {
    block(service, blockerId, userId);
    if (isAsked) members.update(memberId(conversationId, blockerId), { isHidden: true });
  });
  announceBlock(service, blockerId, userId);
}

/**
 * After a block and after its end. The other's pages ask again for what they may see of the blocker, and nothing says
 * why. The lists of both lose what one of them has asked of the other, or show it again.
 */
function announceBlock(service: Service, blockerId: string, userId: string): void {
  const both = [blockerId, userId];
  const conversationId = directId(blockerId, userId);
  service.realtime.sendToUsers([userId], { t: "user.updated", userId: blockerId });
  service.realtime.sendToUsers(both, { t: "connections.updated" });
  if (conversationTables(service).conversations.get(conversationId)?.request) {
    announceTo(service, conversationId, both);
  }
}
