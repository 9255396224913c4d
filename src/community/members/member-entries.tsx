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
import { lazyDialog } from "../../application/ui/lazy-dialog";
import type { MenuGroup } from "../../application/ui/menu";
import type { ShowDialog } from "../../application/ui/own-dialog";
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

const MemberDialog = lazyDialog(() => import("./member-dialog"));
const NicknameDialog = lazyDialog(() => import("./nickname-dialog"));
const ReportDialog = lazyDialog(() => import("../moderation/report-dialog"));

/** What decides about the entries of all members alike. */
export interface MemberPowers {
  engine: Engine;
  org: OrgDetail["org"];
  permissions: OrgDetail["permissions"];
  features: readonly string[];
}

interface MemberActions {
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
  return useMemo(() => {
    if (!detail || !features) return null;
    return { engine, org: detail.org, permissions: detail.permissions, features };
  }, [engine, detail, features]);
}

/** For menus that are about one person, in places that know the members anyway: asking for thousands would take too long. */
export function useMemberEntries(orgId: string | null, userId: string, actions: MemberActions): MenuGroup {
  const powers = useMemberPowers(orgId);
  const known = memberLists(useEngine());
  const members = useSyncExternalStore(known.subscribe, () => orgId && known.get(orgId).value);
  const member = members ? members.find(({ id }) => id === userId) : null;
  return powers && member ? memberEntries(powers, member, actions) : [];
}

export function memberEntries(powers: MemberPowers, member: MemberRecord, actions: MemberActions): MenuGroup {
  const { engine, org, permissions, features } = powers;
  const myRole = org.myRole ?? "MEMBER";
  const role = member.orgRole ?? "MEMBER";
  const isMe = member.id === engine.device.userId;
  // An owner who meets another is one of two at least.
  const owners = isMe && !permissions.canLeave ? 1 : 2;
  const isLower = !isMe && role !== "OWNER" && (role !== "ADMIN" || myRole === "OWNER");
  const mayLower = (permission: string) => isLower && holdsPermission(permissions, permission);
  const ask = (about: MemberQuestion) => () =>
    actions.show((onClose) => (
      <MemberDialog about={about} orgId={org.id} member={member} onClose={onClose} />
    ));
  const change = (step: () => Promise<unknown>) => () =>
    actions.act(async () => {
      await step();
      invalidateMemberDisplay(engine, org.id);
    });

  const roles = roleChoicesFor(myRole, { role, isMe }, owners);
  const hasEndDates = role === "GUEST" && roles.length > 0 && features.includes("guest-expiry");
  return [
    hasEndDates && {
      label: member.expiresAt === null ? "Set an end date…" : "Change end date…",
      icon: CalendarClock,
      onSelect: ask("endDate"),
    },
    roles.length > 0 && { heading: "Role" },
    roles.map((next) => ({
      label: `Make ${getRoleLabel(next).toLowerCase()}`,
      hint: meaningOf(next, isMe),
      icon: ROLE_ICONS[next],
      onSelect: change(() => updateMember(engine, org.id, member.id, { role: next })),
    })),
    canEditMemberTitle(myRole, { role, isMe }) && {
      label: "Edit title…",
      icon: Pencil,
      onSelect: ask("title"),
    },
    features.includes("community-permissions") &&
      mayLower("members.nicknames") && {
        label: "Change nickname…",
        icon: Signature,
        onSelect: () =>
          actions.show((onClose) => (
            <NicknameDialog
              orgId={org.id}
              userId={member.id}
              name={member.displayName}
              nickname={member.nickname}
              onClose={onClose}
            />
          )),
      },
    features.includes("community-safety") &&
      isLower &&
      permissions.canBan && {
        label: "Voice ban…",
        icon: MicOff,
        danger: true,
        onSelect: ask("voiceBan"),
      },
    !isMe &&
      !actions.hasReport &&
      features.includes("reports") && {
        label: "Report…",
        icon: Flag,
        onSelect: () => actions.show((onClose) => reportOf(org, member, onClose)),
      },
    mayLower("members.timeout") && [
      "separator",
      isActiveUntil(member.timeoutUntil, Date.now())
        ? {
            label: "End timeout",
            icon: TimerOff,
            onSelect: change(() => timeoutMember(engine, org.id, member.id, null)),
          }
        : { label: "Time out…", icon: Timer, onSelect: ask("timeout") },
    ],
    !isMe &&
      canRemoveMember(myRole, role, owners) && [
        "separator",
        {
          label: "Remove from community…",
          icon: LogOut,
          danger: true,
          onSelect: ask("remove"),
        },
      ],
    features.includes("community-moderation") &&
      isLower &&
      permissions.canBan && { label: "Ban…", icon: Ban, danger: true, onSelect: ask("ban") },
  ];
}

const ROLE_ICONS: Readonly<Record<BaseRole, LucideIcon>> = {
  OWNER: ShieldCheck,
  ADMIN: ShieldCheck,
  MEMBER: UserRound,
  GUEST: UserRoundMinus,
};

/** For those changes that are more than they seem. */
function meaningOf(role: BaseRole, isMe: boolean): string | undefined {
  if (isMe) return "You can't take this back yourself.";
  if (role === "OWNER") return "Then they may do everything here, as you may.";
  return role === "GUEST" ? "They lose their roles and the open channels." : undefined;
}

function reportOf({ id, name }: MemberPowers["org"], member: MemberRecord, onClose: () => void) {
  const { id: userId, displayName } = member;
  const target = {
    kind: "person",
    userId,
    name: displayName,
    communities: [{ id, name }],
    orgId: id,
  } as const;
  return <ReportDialog target={target} onClose={onClose} />;
}
