/** Who has blocked whom. */
import type { Service } from "../service";

/**
 * One record for one direction: if two people block each other, there are two.
 */
interface BlockRecord {
  /** The blocker's and the blocked person's. */
  id: string;
  blockerId: string;
  userId: string;
}

function blockTables({ store }: Service) {
  const blocks = store.largeTable<BlockRecord>("blocks");
  // The same records looked up from either side: blocksBy by who blocked, blocksOf by who was
  // blocked.
  return { blocks, blocksBy: blocks.index("blockerId"), blocksOf: blocks.index("userId") };
}

/**
 * The order matters: "a:b" says that a has blocked b, "b:a" the reverse. As the id follows from
 * the pair, blocking somebody twice writes the same record again and counts once.
 */
const blockId = (blockerId: string, userId: string) => `${blockerId}:${userId}`;

export function block(service: Service, blockerId: string, userId: string): void {
  blockTables(service).blocks.put({ id: blockId(blockerId, userId), blockerId, userId });
}

export function unblock(service: Service, blockerId: string, userId: string): void {
  blockTables(service).blocks.remove(blockId(blockerId, userId));
}

export function countBlocked(service: Service, blockerId: string): number {
  return blockTables(service).blocksBy.count({ blockerId });
}

export function hasBlocked(service: Service, blockerId: string, userId: string): boolean {
  return blockTables(service).blocks.get(blockId(blockerId, userId)) !== undefined;
}

/**
 * The people this user has blocked; empty if there are none. For the other direction, there is
 * blockersOf.
 */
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
