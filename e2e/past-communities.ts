/** For the measurements: communities with many channels, put straight into the records of a service that isn't running. */
import { randomUUID } from "node:crypto";
import type { UserRecord } from "../service/accounts/records";
import { build } from "../service/communities/blueprint";
import { joinOrg } from "../service/communities/membership";
import type { OrgRecord } from "../service/rights/records";
import { orgTables } from "../service/rights/tables";
import type { Service } from "../service/service";
import type { Store } from "../service/store/store";

const CHANNELS = 40;

interface People {
  ownerId: string;
  adminId: string;
  /** How many more are in each community. */
  members: number;
}

/** Answers their ids. */
export function makeCommunities(
  store: Store,
  count: number,
  { ownerId, adminId, members }: People,
): string[] {
  // Nothing else of the service is needed to fill a community.
  const areas: readonly object[] = [];
  const service = { store, areas, users: store.table("users"), now: Date.now } as Service;
  const channels = Array.from({ length: CHANNELS }, (_, number) => ({ name: `room-${number}` }));
  return store.together(() =>
    Array.from({ length: count }, (_, number) => {
      const org = orgTables(service).orgs.put(plainOrg(`Community ${number}`));
      joinOrg(service, org, { userId: ownerId, role: "OWNER" });
      joinOrg(service, org, { userId: adminId, role: "ADMIN" });
      build(service, org, {
        everyone: null,
        roles: [],
        categories: [{ name: "Rooms", overwrites: [], channels }],
      });
      addCrowd(store, org.id, members);
      return org.id;
    }),
  );
}

/** Nobody of them has been in a channel yet. */
function addCrowd(store: Store, orgId: string, count: number): void {
  const users = store.table<UserRecord>("users");
  for (let number = 0; number < count; number++) {
    const id = `usr_member${number}`;
    const names = { username: `member${number}`, displayName: `Member ${number}` };
    users.put({ ...names, id, avatarColor: number % 8, identityKey: "", createdAt: 1 });
    orgTables({ store }).members.put({
      id: `${orgId}:${id}`,
      orgId,
      userId: id,
      role: "MEMBER",
      roleIds: [],
      nickname: null,
      title: null,
      joinedAt: 1,
      expiresAt: null,
    });
  }
}

function plainOrg(name: string): OrgRecord {
  return {
    id: `org_${randomUUID()}`,
    name,
    description: null,
    kind: "community",
    visibility: "private",
    joinPolicy: "invite",
    tag: null,
    accent: null,
    background: null,
    rules: null,
    links: [],
    inviteSlug: null,
    startChannelId: null,
    photoRev: null,
    bannerRev: null,
    guestsAllowed: true,
    guestMaxDays: null,
    everyone: null,
    createdAt: 1,
    requestId: name,
  };
}
