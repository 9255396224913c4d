/** Looking through the collection, and what each person has taken from it. */
import * as v from "valibot";
import { COLLECTIBLE_CATEGORIES } from "../../../contract/people/collectible-records";
import { textFinder } from "../../../contract/text/searching";
import { DAY_MS } from "../../../contract/time/durations";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { answerDrawing } from "../answer-drawing";
import { ASSETS, COLLECTION } from "./collection";

interface OwnedRecord {
  /** The user's and the collectible's. */
  id: string;
  userId: string;
  collectibleId: string;
  acquiredAt: number;
  isFavorite: boolean;
}

const LARGEST_PAGE = 60;
const RECENT_MS = 30 * DAY_MS;

const query = v.object({
  category: v.picklist(COLLECTIBLE_CATEGORIES),
  q: v.optional(v.string(), ""),
  filter: v.optional(v.picklist(["all", "owned", "unowned", "favorites", "recent"]), "all"),
  limit: v.optional(v.pipe(v.string(), v.regex(/^\d{1,3}$/), v.transform(Number)), "24"),
  after: v.optional(v.string()),
});

const ownedId = (userId: string, collectibleId: string) => `${userId}:${collectibleId}`;

function ownedTable({ store }: Service) {
  const owned = store.largeTable<OwnedRecord>("owned_collectibles");
  return { owned, ownedBy: owned.index("userId", "acquiredAt") };
}

export function collectibleRoutes(service: Service): Routes {
  const changeFavorite = (call: Call, isFavorite: boolean) => {
    const { user } = signedInUser(service, call);
    const { owned } = ownedTable(service);
    const record = owned.get(ownedId(user.id, call.param("id")));
    if (!record) throw new ApiFailure(404, "not_owned", "Collect it first.");
    owned.put({ ...record, isFavorite });
    return { ok: true };
  };
  return {
    "GET /v2/profile-collectibles": (call) => {
      const { user } = signedInUser(service, call);
      const asked = v.safeParse(query, Object.fromEntries(call.url.searchParams));
      if (!asked.success)
        throw new ApiFailure(400, "invalid_request", "There is no such part of the collection.");
      const { category, q, filter, limit, after } = asked.output;
      const owned = new Map(inventoryOf(service, user.id).map((record) => [record.collectibleId, record]));
      const isFound = textFinder(q);
      const items = COLLECTION.filter((item) => {
        const record = owned.get(item.id);
        if (item.category !== category || !isFound(item.name)) return false;
        if (filter === "unowned") return !record;
        if (filter === "favorites") return record?.isFavorite === true;
        if (filter === "recent") return record !== undefined && record.acquiredAt > service.now() - RECENT_MS;
        return filter === "all" || record !== undefined;
      });
      const start = items.findIndex(({ id }) => id === after) + 1;
      const page = items.slice(start, start + Math.min(limit, LARGEST_PAGE));
      const isLast = start + page.length >= items.length;
      return { items: page, next: isLast ? null : page.at(-1)?.id };
    },

    "GET /v2/profile-collectibles/assets/:asset/:variant": (call) => {
      const draw = ASSETS.get(call.param("asset"));
      if (!draw) throw new ApiFailure(404, "not_found", "There is no picture.");
      return answerDrawing(draw(call.param("variant") === "full.webp"));
    },

    "GET /v2/users/me/profile-collectibles": (call) =>
      describeInventory(service, signedInUser(service, call).user.id),

    "POST /v2/users/me/profile-collectibles/:id/claim": (call) => {
      const { user } = signedInUser(service, call);
      const item = COLLECTION.find(({ id }) => id === call.param("id"));
      if (!item) throw new ApiFailure(404, "not_found", "That isn't part of the collection any more.");
      const { owned } = ownedTable(service);
      const id = ownedId(user.id, item.id);
      if (!owned.get(id)) {
        const acquiredAt = service.now();
        owned.put({ id, userId: user.id, collectibleId: item.id, acquiredAt, isFavorite: false });
      }
      return describeInventory(service, user.id);
    },

    "PUT /v2/users/me/profile-collectibles/:id/favorite": (call) => changeFavorite(call, true),
    "DELETE /v2/users/me/profile-collectibles/:id/favorite": (call) => changeFavorite(call, false),
  };
}

function inventoryOf(service: Service, userId: string): OwnedRecord[] {
  return ownedTable(service).ownedBy.list({ userId });
}

function describeInventory(service: Service, userId: string) {
  return {
    inventory: inventoryOf(service, userId).map(({ collectibleId, acquiredAt, isFavorite }) => {
      return {
        decoration_id: collectibleId,
        acquired_at: acquiredAt,
        acquisition_source: "free",
        is_favorite: Number(isFavorite),
      };
    }),
  };
}

export function ownsCollectible(service: Service, userId: string, collectibleId: string): boolean {
  return ownedTable(service).owned.get(ownedId(userId, collectibleId)) !== undefined;
}

/** For an account that ends. */
export function removeInventory(service: Service, userId: string): void {
  ownedTable(service).ownedBy.removeAll({ userId });
}
