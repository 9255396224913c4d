/** People whom others have invited. Who stays for a week is worth something to whoever brought them. */
import { EMBER_RATES } from "../../contract/accounts/ember-rates";
import { DAY_MS } from "../../contract/time/durations";
import type { ActivityRecord } from "../rights/records";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { changeWallet, enter, tellOwner, walletOf, walletTables } from "./wallets";

const STAY_MS = EMBER_RATES.inviteDays * DAY_MS;
const MONTHLY_LIMIT = 10;
const MOST_LINES = 200;

interface InviterRecord {
  /** The community's and the end of the invitation's code, by which its log names it. */
  id: string;
  orgId: string;
  userId: string;
}

interface InviteeRecord {
  /** Of both people: somebody who leaves and comes back counts once. */
  id: string;
  inviterId: string;
  userId: string;
  /** Where they have to stay; empty once they have. */
  orgId: string;
  dueAt: number;
  isWaiting: boolean;
}

function invitationTables({ store }: Pick<Service, "store">) {
  const inviters = store.largeTable<InviterRecord>("inviters");
  const invitees = store.largeTable<InviteeRecord>("invitees");
  return {
    /** How far the communities' logs have been read. */
    places: store.table<{ id: "log"; readUpTo: number }>("inviter_places"),
    inviters,
    invitersBy: inviters.index("userId"),
    invitersIn: inviters.index("orgId"),
    invitees,
    inviteesOf: invitees.index("inviterId", "isWaiting"),
    inviteesBy: invitees.index("userId"),
    inviteesIn: invitees.index("orgId"),
    waiting: invitees.index("isWaiting", "dueAt"),
  };
}

export function creditInvitations(service: Service): void {
  readLogs(service);
  const due = { before: { dueAt: service.now() + 1 } };
  for (const invitee of invitationTables(service).waiting.list({ isWaiting: true }, due)) {
    credit(service, invitee);
  }
}

function readLogs(service: Service): void {
  const { places } = invitationTables(service);
  const lines = orgTables(service).activity.index("subject", "id");
  const after = { id: places.get("log")?.readUpTo ?? 0 };
  const news = lines.list({ subject: "invite" }, { after, limit: MOST_LINES });
  const last = news.at(-1);
  if (!last) return;
  service.store.together(() => {
    for (const line of news) readLine(service, line);
    places.put({ id: "log", readUpTo: last.id });
  });
}

function readLine(service: Service, { action, orgId, actorId, detail, at }: ActivityRecord): void {
  if (detail === null) return;
  const { inviters, invitees } = invitationTables(service);
  const invitation = `${orgId} ${detail}`;
  if (action === "invite.create") inviters.put({ id: invitation, orgId, userId: actorId });
  const inviterId = action === "invite.accept" ? inviters.get(invitation)?.userId : undefined;
  if (inviterId === undefined || inviterId === actorId) return;
  const id = `${inviterId} ${actorId}`;
  if (invitees.get(id)?.isWaiting === false) return;
  invitees.put({ id, inviterId, userId: actorId, orgId, dueAt: at + STAY_MS, isWaiting: true });
}

function credit(service: Service, { id, inviterId, userId, orgId }: InviteeRecord): void {
  const { invitees } = invitationTables(service);
  const now = service.now();
  const member = orgTables(service).members.get(orgMemberId(orgId, userId));
  if (!member || member.joinedAt + STAY_MS > now) {
    invitees.remove(id);
  } else if (creditedSince(service, inviterId, monthOf(now)) >= MONTHLY_LIMIT) {
    invitees.update(id, { dueAt: monthOf(now, 1) });
  } else {
    service.store.together(() => {
      invitees.update(id, { isWaiting: false, orgId: "" });
      enter(service, inviterId, `invite ${userId}`, { kind: "invite", amount: EMBER_RATES.invite });
      changeWallet(service, inviterId, { invited: walletOf(service, inviterId).invited + 1 });
    });
    tellOwner(service, inviterId);
  }
}

/** When the month began, or one that follows. */
function monthOf(time: number, later = 0): number {
  const date = new Date(time);
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + later);
}

function creditedSince(service: Service, userId: string, time: number): number {
  const after = { at: time - 1 };
  return walletTables(service).entriesOfKind.count({ userId, kind: "invite" }, { after });
}

export function describeInvitations(service: Service, userId: string) {
  return {
    pending: invitationTables(service).inviteesOf.count({ inviterId: userId, isWaiting: true }),
    credited: walletOf(service, userId).invited,
    creditedThisMonth: creditedSince(service, userId, monthOf(service.now())),
    monthlyLimit: MONTHLY_LIMIT,
  };
}

/** For an account that ends. */
export function removeInvitations(service: Service, userId: string): void {
  const { invitersBy, inviteesOf, inviteesBy } = invitationTables(service);
  invitersBy.removeAll({ userId });
  inviteesOf.removeAll({ inviterId: userId });
  inviteesBy.removeAll({ userId });
}

/** For a community that ends. Whoever has stayed there long enough still counts once. */
export function removeInvitationsIn(service: Service, orgId: string): void {
  const { invitersIn, inviteesIn } = invitationTables(service);
  invitersIn.removeAll({ orgId });
  inviteesIn.removeAll({ orgId });
}
