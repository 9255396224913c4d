/** Whose messages don't reach whom. Nobody learns that they are blocked. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { showDirect } from "./membership";

interface BlockRecord {
  /** The blocker's and the blocked person's. */
  id: string;
  blockerId: string;
  userId: string;
}

const MOST_BLOCKED = 5000;

function blockTables({ store }: Service) {
  const blocks = store.largeTable<BlockRecord>("blocks");
  return { blocks, blocksBy: blocks.index("blockerId"), blocksOf: blocks.index("userId") };
}

export function blockRoutes(service: Service): Routes {
  const { blocksBy } = blockTables(service);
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
      if (blocksBy.count({ blockerId: user.id }) >= MOST_BLOCKED) {
        throw new ApiFailure(403, "limit_reached", "You can't block more people.");
      }
      block(service, user.id, userId);
      announceBlock(service, user.id, userId);
      return { ok: true };
    },

    "DELETE /v1/blocks/:user": (call) => {
      const { user } = signedInUser(service, call);
      const userId = call.param("user");
      if (!hasBlocked(service, user.id, userId)) return { ok: true };
      blockTables(service).blocks.remove(blockId(user.id, userId));
      showDirect(service, user.id, userId);
      announceBlock(service, user.id, userId);
      return { ok: true };
    },
  };
}

/**
 * After a block and after its end. The other's pages ask again for what they may see of the blocker, and nothing says
 * why. The blocker's lists lose the other's wish to connect, or show it again.
 */
export function announceBlock(service: Service, blockerId: string, userId: string): void {
  service.realtime.sendToUsers([userId], { t: "user.updated", userId: blockerId });
  service.realtime.sendToUsers([blockerId], { t: "connections.updated" });
}

const blockId = (blockerId: string, userId: string) => `${blockerId}:${userId}`;

export function block(service: Service, blockerId: string, userId: string): void {
  blockTables(service).blocks.put({ id: blockId(blockerId, userId), blockerId, userId });
}

export function hasBlocked(service: Service, blockerId: string, userId: string): boolean {
  return blockTables(service).blocks.get(blockId(blockerId, userId)) !== undefined;
}

export function blockedBy(service: Service, blockerId: string): ReadonlySet<string> {
  return new Set(
    blockTables(service)
      .blocksBy.list({ blockerId })
      .map(({ userId }) => userId),
  );
}

export function blockersOf(service: Service, userId: string): ReadonlySet<string> {
  return new Set(
    blockTables(service)
      .blocksOf.list({ userId })
      .map(({ blockerId }) => blockerId),
  );
}

/** For an account that ends. What others have blocked of it stays out of their sight. */
export function removeBlocksBy(service: Service, userId: string): void {
  blockTables(service).blocksBy.removeAll({ blockerId: userId });
}
