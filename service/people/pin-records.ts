/** The pins that communities make, and who has them. Whoever leaves keeps a pin for the day on which they come back. */
import { removeLater } from "../leftovers";
import { removePicture } from "../pictures";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

export interface PinRecord {
  /** Also its picture's. */
  id: string;
  orgId: string;
  name: string;
  description: string | null;
  animated: boolean;
  createdAt: number;
}

export interface PinHolderRecord {
  /** The pin's and the user's. */
  id: string;
  pinId: string;
  orgId: string;
  userId: string;
  awardedAt: number;
}

export function pinTables({ store }: Service) {
  const holders = store.largeTable<PinHolderRecord>("pin_holders");
  return {
    pins: store.table<PinRecord>("pins"),
    holders,
    holdersOf: holders.index("pinId", "awardedAt"),
    holdersIn: holders.index("orgId", "pinId", "awardedAt"),
    pinsOf: holders.index("userId", "awardedAt"),
  };
}

/** Those of a private community are for its members only. */
export function describePins(service: Service, userId: string, viewerId: string) {
  const { pins, pinsOf } = pinTables(service);
  const { orgs, members } = orgTables(service);
  const isIn = (orgId: string, id: string) => members.get(orgMemberId(orgId, id)) !== undefined;
  return pinsOf.list({ userId }).flatMap(({ pinId, orgId, awardedAt }) => {
    const pin = pins.get(pinId);
    const org = orgs.get(orgId);
    if (!pin || !org || !isIn(orgId, userId)) return [];
    if (org.visibility === "private" && !isIn(orgId, viewerId)) return [];
    const { id, name, description, animated } = pin;
    const community = { id: org.id, name: org.name };
    return { id, kind: "community", name, description, animated, community, since: awardedAt };
  });
}

export function removePin(service: Service, { id }: PinRecord): void {
  const { pins, holdersOf } = pinTables(service);
  removeLater(service, holdersOf, { pinId: id });
  pins.remove(id);
  removePicture(service, id);
}

/** For a community that ends. */
export function removePinsIn(service: Service, orgId: string): void {
  for (const pin of pinTables(service).pins.listBy("orgId", orgId)) removePin(service, pin);
}

/** For an account that ends. */
export function removePinsOf(service: Service, userId: string): void {
  pinTables(service).pinsOf.removeAll({ userId });
}
