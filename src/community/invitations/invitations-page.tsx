/** The invitations of a community: making one, and the list of those that were made. */
import { useState } from "react";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { entryOf } from "../../../contract/reading/entry-of";
import { buildInviteLink } from "../../application/navigation/links";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { useAction } from "../../application/ui/data/action";
import type { AsyncData } from "../../application/ui/data/async-data";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { QrCode } from "../../application/ui/pictures/qr-code";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card, Fields } from "../../application/ui/settings/settings-card";
import { formatListTime, formatTimeUntil } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import type { OrgDetail } from "../org-records";
import { holdsPermission } from "../permissions/access";
import { getRoleLabel, inviteRoleChoices } from "../roles/base-roles";
import { activeRolesOf, knownRoles } from "../roles/known-roles";
import {
  createInvite,
  fetchInvites,
  type InviteRecord,
  type InviteTerms,
  type NewInvite,
  revokeInvite,
} from "./invitations-api";
import { InviteShareButtons } from "./invite-links";
import { INVITE_EXPIRY_OPTIONS, INVITE_MAX_USES_OPTIONS } from "./invite-terms";
import "./invitations-page.css";

export default function InvitationsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const { canInvite } = detail.permissions;
  // The detail is a new one after each change in the community, such as somebody's coming.
  const invites = useOnlineData(() => fetchInvites(engine, detail.org.id), [engine, detail]);
  return (
    <PageFrame title={title}>
      {canInvite ? (
        <InviteForm detail={detail} invites={invites} />
      ) : (
        <Card
          title="Invite people"
          sub="Only owners, admins and branch or team managers can invite people."
        />
      )}
      <Card title={managesInvites(detail) ? "All invitations" : "Your invitations"}>
        <InviteList detail={detail} invites={invites} />
      </Card>
    </PageFrame>
  );
}

function managesInvites({ permissions }: OrgDetail): boolean {
  return permissions.canManageOrg || holdsPermission(permissions, "members.invites.manage");
}

interface InvitesProps {
  detail: OrgDetail;
  invites: AsyncData<InviteRecord[]>;
}

function InviteList({ detail, invites }: InvitesProps) {
  const engine = useEngine();
  const action = useAction();
  const managesAll = managesInvites(detail);
  const question = useQuestion();
  const revoke = ({ id, hint }: InviteRecord) => {
    const text = "Nobody can join by its code or its link any more.";
    question.ask({ title: `Revoke …${hint}?`, text, confirm: "Revoke", danger: true }, () => {
      void action.run(async () => {
        await revokeInvite(engine, id);
        invites.reload();
      });
    });
  };
  return (
    <>
      <ErrorBanner text={action.error ?? (invites.data && invites.error)} />
      <Loaded from={invites}>
        {(list) =>
          list.length === 0 ? (
            <p className="faint">No invitations yet.</p>
          ) : (
            <SettingList>
              {list.map((invite) => (
                <Setting
                  key={invite.id}
                  title={describeInvite(invite, detail)}
                  hint={<Use invite={invite} />}
                >
                  <span className={invite.status === "active" ? "tag live" : "tag"}>
                    {entryOf(STATUS_LABELS, invite.status) ?? invite.status}
                  </span>
                  {invite.status === "active" &&
                    (managesAll || invite.createdBy === engine.device.userId) && (
                      <button
                        type="button"
                        className="button secondary small"
                        aria-label={`Revoke …${invite.hint}`}
                        disabled={action.busy}
                        onClick={() => revoke(invite)}
                      >
                        Revoke
                      </button>
                    )}
                </Setting>
              ))}
            </SettingList>
          )
        }
      </Loaded>
      {question.ui}
    </>
  );
}

const STATUS_LABELS: Readonly<Record<string, string>> = {
  active: "Active",
  revoked: "Revoked",
  expired: "Expired",
  used_up: "Used up",
};

function describeInvite(
  { hint, role, teamId, branchId }: InviteRecord,
  { teams, branches }: OrgDetail,
): string {
  const team = teams.find(({ id }) => id === teamId);
  const branch = branches.find(({ id }) => id === branchId);
  const scope = team ? ` · team ${team.name}` : branch ? ` · ${branch.name}` : "";
  return `…${hint} · ${getRoleLabel(role)}${scope}`;
}

function Use({ invite }: { invite: InviteRecord }) {
  const { uses, maxUses, createdByName, createdAt, expiresAt, status } = invite;
  const counted = maxUses === null ? `${uses}` : `${uses}/${maxUses}`;
  const end = status === "active" && expiresAt !== null ? ` · expires ${formatTimeUntil(expiresAt)}` : "";
  return (
    <>
      {counted} used · made by <bdi>{createdByName ?? "someone"}</bdi> {formatListTime(createdAt)}
      {end}
    </>
  );
}

const NO_ROLE = "";

function InviteForm({ detail, invites }: InvitesProps) {
  const engine = useEngine();
  const action = useAction();
  const { org, permissions } = detail;
  const withChannels = useServerFeature("community-channels");
  const withGuestEnd = useServerFeature("guest-expiry");
  const targets = targetsOf(detail, withChannels);
  const [role, setRole] = useState("MEMBER");
  const [chosen, setTarget] = useState(targets[0]?.value);
  const [roleId, setRoleId] = useState(NO_ROLE);
  const [uses, setUses] = useState(1);
  const [hours, setHours] = useState(72);
  const [days, setDays] = useState("");
  const [invite, setInvite] = useState<NewInvite | null>(null);
  const mayGiveRoles = withChannels && permissions.canAssignRoles;
  const { value: known } = useServed(knownRoles, mayGiveRoles ? org.id : null);
  const given = known ? activeRolesOf(known).filter(({ canAssign }) => canAssign) : [];

  // A branch may end, or be somebody else's meanwhile.
  const { value: target } = targets.find(({ value }) => value === chosen) ?? targets[0] ?? {};
  const isGuest = role === "GUEST";
  const mostDays = org.guestMaxDays ?? MEMBER_LIMITS.guestDays;
  const roles = inviteRoleChoices(permissions.canManageOrg ? org.myRole : null);
  const hasEnded = invites.data?.some(({ id, status }) => id === invite?.id && status !== "active");
  const make = async () => {
    const [kind, id] = target?.split(":") ?? [];
    const terms: InviteTerms = {
      role,
      branchId: (kind === "branch" && id) || null,
      teamId: (kind === "team" && id) || null,
      maxUses: uses,
      expiresInHours: hours,
      ...(roleId && !isGuest && { roleId }),
      ...(isGuest && Number(days) > 0 && { guestDays: Math.min(Math.trunc(Number(days)), mostDays) }),
    };
    setInvite(await createInvite(engine, org.id, terms));
    invites.reload();
  };
  return (
    <Card
      title="Invite people"
      sub="Share the code yourself, in person or over a channel you trust. Anyone with it can join until it's used up, expires or is revoked."
    >
      <form
        className="forms-step"
        data-unmissed
        onSubmit={(event) => {
          event.preventDefault();
          void action.run(make);
        }}
      >
        <Fields>
          <SelectField
            label="Role"
            value={role}
            options={roles.map((value) => ({ value: String(value), label: getRoleLabel(value) }))}
            onValue={setRole}
          />
          {!withChannels && target !== undefined && (
            <SelectField label="Into" value={target} options={targets} onValue={setTarget} />
          )}
          {!isGuest && given.length > 0 && (
            <SelectField
              label="Also give the role"
              value={roleId}
              options={[
                { value: NO_ROLE, label: "No extra role" },
                ...given.map(({ id, name }) => ({ value: id, label: name })),
              ]}
              onValue={setRoleId}
            />
          )}
          <SelectField
            label="Uses"
            value={uses}
            options={INVITE_MAX_USES_OPTIONS.map((count) => ({
              value: count,
              label: pluralize(count, "use"),
            }))}
            onValue={setUses}
          />
          <SelectField
            label="Expires after"
            value={hours}
            options={INVITE_EXPIRY_OPTIONS.map((option) => ({ value: option.hours, label: option.label }))}
            onValue={setHours}
          />
          {isGuest && withGuestEnd && (
            <TextField
              label="Guest for (days)"
              type="number"
              min={1}
              max={mostDays}
              placeholder={org.guestMaxDays ? `at most ${org.guestMaxDays}` : "no end date"}
              value={days}
              onValue={setDays}
            />
          )}
        </Fields>
        {isGuest && !org.guestsAllowed && (
          <p className="banner warning" role="status">
            Guests are turned off for this community, so the server will refuse a guest invitation.
          </p>
        )}
        <ErrorBanner text={action.error} />
        <button
          type="submit"
          className="button invitations-page-make"
          disabled={action.busy || targets.length === 0}
        >
          {action.busy ? "Making…" : "Make invitation"}
        </button>
      </form>
      {invite && !hasEnded && <MadeInvite invite={invite} />}
    </Card>
  );
}

function targetsOf({ permissions, branches, teams }: OrgDetail, withChannels: boolean) {
  const { canManageOrg } = permissions;
  const managed = <Place extends { canManage: boolean }>(places: readonly Place[]) =>
    places.filter(({ canManage }) => canManageOrg || canManage);
  return [
    ...(canManageOrg || withChannels ? [{ value: "org", label: "The whole community" }] : []),
    ...managed(branches).map(({ id, name }) => ({ value: `branch:${id}`, label: `Branch: ${name}` })),
    ...managed(teams).map(({ id, name }) => ({ value: `team:${id}`, label: `Team: ${name}` })),
  ];
}

function MadeInvite({ invite }: { invite: NewInvite }) {
  const { code, role, maxUses, expiresAt } = invite;
  return (
    <div className="invitations-page-made" role="status">
      <QrCode text={buildInviteLink(code)} size={132} label={`QR code for invitation ${code}`} />
      <div>
        <strong>{code}</strong>
        <p className="faint">
          {getRoleLabel(role)} · {pluralize(maxUses, "use")} · expires {formatTimeUntil(expiresAt)}. Shown
          once. Scan the code with Vantro on a phone, or share the code.
        </p>
        <InviteShareButtons code={code} />
      </div>
    </div>
  );
}
