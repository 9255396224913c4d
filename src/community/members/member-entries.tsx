/** What the user can do about somebody in a community, the same wherever members are listed. */
import {
  Ban,
  CalendarClock,
  Flag,
  LogOut,
  type LucideIcon,
  MicOff,
  Pencil,
  ShieldCheck,
  Signature,
  Timer,
  TimerOff,
  UserRound,
  UserRoundMinus,
} from "lucide-react";
import { useMemo, useSyncExternalStore } from "react";
import type { Engine } from "../../application/engine/engine";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import { QuestionDialog } from "../../application/ui/dialogs/question";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { timeoutMember } from "../moderation/moderation-api";
import { isActiveUntil } from "../moderation/safety";
import type { MemberRecord, OrgDetail } from "../org-records";
import { holdsPermission, useOrgDetail } from "../permissions/access";
import {
  type BaseRole,
  canEditMemberTitle,
  canRemoveMember,
  getRoleLabel,
  roleChoicesFor,
} from "../roles/base-roles";
import type { MemberQuestion } from "./member-dialog";
import { invalidateMemberDisplay } from "./member-display";
import { memberLists } from "./member-lists";
import { updateMember } from "./members-api";

/**
 * The dialogs are reached through dynamic imports, so their code needn't load with the menu. A
 * plain import of one of them here would undo that.
 */
const MemberDialog = lazyDialog(() => import("./member-dialog"));
const NicknameDialog = lazyDialog(() => import("./nickname-dialog"));
const ReportDialog = lazyDialog(() => import("../moderation/report-dialog"));

/** What decides about the entries of all members alike. */
export interface MemberPowers {
  engine: Engine;
  org: OrgDetail["org"];
  permissions: OrgDetail["permissions"];
  /**
   * What the server says it offers. An entry that depends on a feature is left out when its name
   * isn't in here.
   */
  features: readonly string[];
}

interface MemberActions {
  /**
   * Takes a function that renders the dialog and is handed the way to close it.
   */
  show: ShowDialog;
  /** Runs a step that needs no dialog, and says how it failed. */
  act: (step: () => Promise<unknown>) => void;
  /** The menu offers to report the person already. */
  hasReport?: true;
}

/** Null until it is known, and outside of communities. */
export function useMemberPowers(orgId: string | null): MemberPowers | null {
  const engine = useEngine();
  const { detail } = useOrgDetail(orgId);
  const features = useAppState(({ server }) => server?.features);
  // The object stays the same until the engine, the detail or the features change, so it can serve
  // as a dependency itself.
  return useMemo(() => {
    if (!detail || !features) return null;
    return { engine, org: detail.org, permissions: detail.permissions, features };
  }, [engine, detail, features]);
}

/** For menus that are about one person, in places that know the members anyway: asking for thousands would take too long. */
export function useMemberEntries(orgId: string | null, userId: string, actions: MemberActions): MenuGroup {
  const powers = useMemberPowers(orgId);
  const known = memberLists(useEngine());
  // React compares snapshots by identity, so this must hand out the cached list itself: a copy
  // made here would differ at each look and render without end.
  const members = useSyncExternalStore(known.subscribe, () => orgId && known.get(orgId).value);
  const member = members ? members.find(({ id }) => id === userId) : null;
  // The group is empty while the powers or the list are unknown, and for somebody who isn't in the
  // list.
  return powers && member ? memberEntries(powers, member, actions) : [];
}

/** Somebody in the list, as they stand to the user. */
interface Subject extends MemberPowers {
  member: MemberRecord;
  isMe: boolean;
  /** Nobody acts on themselves, on owners, as an admin on another, or on who has powers that they lack. */
  isLower: boolean;
  /** The roles that the user may give them. */
  roles: readonly BaseRole[];
  /**
   * Concerns the title, which people may also edit for themselves. Nicknames go by `isLower` and a
   * permission of their own.
   */
  mayRename: boolean;
  /**
   * Not the same as `isLower`: an owner may remove another owner but can't time them out.
   */
  mayRemove: boolean;
  show: ShowDialog;
  /** Opens a dialog about them. */
  ask: (about: MemberQuestion) => () => void;
  /** Changes them at once. */
  change: (step: () => Promise<unknown>) => () => void;
}

/**
 * Works out once how the member stands to the user, then builds the groups in the order of the
 * menu. False and empty arrays stand for what isn't offered. It calls no hooks, so it may run in a
 * loop or behind a condition.
 */
export function memberEntries(powers: MemberPowers, member: MemberRecord, actions: MemberActions): MenuGroup {
  const subject = subjectOf(powers, member, actions);
  return [
    placeEntries(subject),
    nameEntries(subject),
    voiceEntries(subject),
    !actions.hasReport && reportEntries(subject),
    timeoutEntries(subject),
    endEntries(subject),
  ];
}

function subjectOf(powers: MemberPowers, member: MemberRecord, { show, act }: MemberActions): Subject {
  const { engine, org, permissions } = powers;
  // A missing role counts as the plain member's, on either side.
  const myRole = org.myRole ?? "MEMBER";
  const role = member.orgRole ?? "MEMBER";
  const isMe = member.id === engine.device.userId;
  const mayAct = isMe || member.answersToMe;
  // An admin about an admin gets false, an owner about an admin true, and an owner about another
  // owner false again.
  const isLower = !isMe && mayAct && role !== "OWNER" && (role !== "ADMIN" || myRole === "OWNER");
  // An owner who meets another is one of two at least.
  const owners = isMe && !permissions.canLeave ? 1 : 2;
  /** A power over others works as it does for an admin. */
  const rankBy = (power: string) =>
    !isMe && myRole !== "OWNER" && holdsPermission(permissions, power) ? "ADMIN" : myRole;
  // A plain member who holds "members.roles" is ranked as an admin here: they may make another
  // member a guest, but get no choices about an admin. Permissions don't lift the rank towards
  // oneself, and an owner stays an owner. The count of owners matters to the last one, who finds
  // no role to change to.
  const roles = mayAct ? roleChoicesFor(rankBy("members.roles"), { role, isMe }, owners) : [];
  return {
    ...powers,
    member,
    isMe,
    isLower,
    // Nobody could ask a bot for anything.
    roles: member.bot ? roles.filter((next) => next !== "OWNER") : roles,
    mayRename: mayAct && canEditMemberTitle(rankBy("members.titles"), { role, isMe }),
    mayRemove: !isMe && mayAct && canRemoveMember(rankBy("members.remove"), role, owners),
    show,
    // Gives back a handler, so nothing opens until the entry is selected.
    ask: (about) => () =>
      show((onClose) => <MemberDialog about={about} orgId={org.id} member={member} onClose={onClose} />),
    change: (step) => () =>
      act(async () => {
        // The refresh has to wait for the service, or it could fetch the state from before the
        // change. If the step fails, the refresh is skipped and the error reaches `act`, which
        // reports it.
        await step();
        invalidateMemberDisplay(engine, org.id);
      }),
  };
}

function placeEntries(subject: Subject): MenuGroup {
  const { engine, org, features, member, isMe, roles, ask, show, change } = subject;
  // Takes the end date along: whoever may give no role isn't offered that either.
  if (roles.length === 0) return [];
  return [
    member.orgRole === "GUEST" &&
      features.includes("guest-expiry") && {
        label: member.expiresAt === null ? "Set an end date…" : "Change end date…",
        icon: CalendarClock,
        onSelect: ask("endDate"),
      },
    { heading: "Role" },
    roles.map((role) => {
      const name = getRoleLabel(role).toLowerCase();
      // The text also decides about the question. Giving somebody else ownership or making them a
      // guest has one, so it is confirmed first; making them an admin or a member happens at once.
      const text = meaningOf(role, isMe);
      const give = change(() => updateMember(engine, org.id, member.id, { role }));
      const title = isMe
        ? `Become ${name} of ${org.name}?`
        : `Make ${member.displayName} ${name} of ${org.name}?`;
      const askFirst = () =>
        show((onClose) => (
          <QuestionDialog {...{ title, text, onClose }} confirm={`Make ${name}`} danger onAgree={give} />
        ));
      return {
        label: `Make ${name}`,
        hint: text,
        icon: ROLE_ICONS[role],
        onSelect: text ? askFirst : give,
      };
    }),
  ];
}

function nameEntries(subject: Subject): MenuGroup {
  const { org, permissions, features, member, isLower, mayRename, ask, show } = subject;
  const { id: userId, displayName: name, nickname } = member;
  // Since `isLower` is false for oneself, this menu doesn't offer the user their own nickname.
  const mayNickname = isLower && holdsPermission(permissions, "members.nicknames");
  return [
    mayRename && { label: "Edit title…", icon: Pencil, onSelect: ask("title") },
    mayNickname &&
      features.includes("community-permissions") && {
        label: "Change nickname…",
        icon: Signature,
        // Hands on the nickname that is known, so the dialog needn't look it up. Null counts as
        // known there and means that there is none.
        onSelect: () =>
          show((onClose) => <NicknameDialog orgId={org.id} {...{ userId, name, nickname, onClose }} />),
      },
  ];
}

function voiceEntries({ permissions, features, isLower, ask }: Subject): MenuGroup {
  // Takes three things together: the feature, a member below the user, and the right to ban.
  const isOffered = features.includes("community-safety") && isLower && permissions.canBan;
  return [isOffered && { label: "Voice ban…", icon: MicOff, danger: true, onSelect: ask("voiceBan") }];
}

/**
 * Needs no rank or permission: a plain member may report an owner, though nobody themselves.
 */
function reportEntries({ org: { id, name }, features, member, isMe, show }: Subject): MenuGroup {
  const { id: userId, displayName } = member;
  const target = {
    kind: "person",
    userId,
    name: displayName,
    communities: [{ id, name }],
    orgId: id,
  } as const;
  const report = () => show((onClose) => <ReportDialog target={target} onClose={onClose} />);
  return [!isMe && features.includes("reports") && { label: "Report…", icon: Flag, onSelect: report }];
}

function timeoutEntries({ engine, org, permissions, member, isLower, ask, change }: Subject): MenuGroup {
  // Returns before the separator, so no stray line is left in the menu.
  if (!isLower || !holdsPermission(permissions, "members.timeout")) return [];
  // Null in place of a time ends the timeout, at once and without a dialog. Which of the two
  // entries appears is decided when the menu is built, so one that runs out meanwhile shows at the
  // next render.
  const end = change(() => timeoutMember(engine, org.id, member.id, null));
  return [
    "separator",
    isActiveUntil(member.timeoutUntil, Date.now())
      ? { label: "End timeout", icon: TimerOff, onSelect: end }
      : { label: "Time out…", icon: Timer, onSelect: ask("timeout") },
  ];
}

function endEntries({ permissions, features, isLower, mayRemove, ask }: Subject): MenuGroup {
  // Stricter than removal: an owner about another owner is offered the removal without the ban.
  const mayBan = isLower && permissions.canBan && features.includes("community-moderation");
  return [
    mayRemove && [
      "separator",
      { label: "Remove from community…", icon: LogOut, danger: true, onSelect: ask("remove") },
    ],
    mayBan && { label: "Ban…", icon: Ban, danger: true, onSelect: ask("ban") },
  ];
}

/**
 * Typed by role, so a new base role without an icon fails to compile.
 */
const ROLE_ICONS: Readonly<Record<BaseRole, LucideIcon>> = {
  OWNER: ShieldCheck,
  ADMIN: ShieldCheck,
  MEMBER: UserRound,
  GUEST: UserRoundMinus,
};

/** For those changes that are more than they seem. */
function meaningOf(role: BaseRole, isMe: boolean): string | undefined {
  // Comes first because it holds for whatever role the user takes: an admin who becomes a guest
  // reads this and not the line about guests.
  if (isMe) return "You can't take this back yourself.";
  if (role === "OWNER") return "Then they may do everything here, as you may.";
  return role === "GUEST" ? "They lose their roles and the open channels." : undefined;
}
