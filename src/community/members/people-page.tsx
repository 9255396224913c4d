/** The members of a community: finding them, and all that the user may do about each. */

import { UserPlus } from "lucide-react";
import { useCallback, useMemo } from "react";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SearchField } from "../../application/ui/forms/search-field";
import { useSearch } from "../../application/ui/lists/list-data";
import { GroupedList, type RowGroup } from "../../application/ui/lists/long-list";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { SkeletonRows } from "../../application/ui/skeleton";
import { formatCount } from "../../i18n/numbers";
import { namePaintStyle } from "../../people/look/name-paint";
import type { MemberRecord, OrgDetail } from "../org-records";
import { useMemberPowers } from "./member-entries";
import { memberLists } from "./member-lists";
import { fetchCommunityMembers } from "./members-api";
import { groupPeople, type PeopleGroup } from "./people-groups";
import { PeopleRow } from "./people-row";
import "./people-page.css";

/**
 * Splits on canViewDirectory: without it the user gets an explanatory card and Directory is never
 * mounted, so neither the member list nor the search is requested. The one hook here runs before
 * that early return, which keeps the hook order the same whichever branch is taken.
 */
export default function PeoplePage({ title, detail }: { title: string; detail: OrgDetail }) {
  const dialogs = useShellDialogs();
  const { org, permissions, stats } = detail;
  if (!permissions.canViewDirectory) {
    return (
      <PageFrame title={title}>
        <Card
          title="People"
          sub="Guests can't browse the community directory. People you share channels with appear in those channels' details."
        />
      </PageFrame>
    );
  }
  // The figure in stats wins, and org.memberCount stands in when stats is missing. Because of ??,
  // a count of 0 in stats is kept rather than replaced. A count of 1 reads "1 member", and 0 reads
  // "0 members".
  const count = stats?.members ?? org.memberCount;
  const countText = `${formatCount(count)} ${count === 1 ? "member" : "members"}`;
  return (
    <PageFrame title={title}>
      <Card
        title="People"
        sub={`${countText}. Owners and admins manage roles; everyone may set their own title.`}
        actions={
          permissions.canInvite && (
            <button
              type="button"
              className="button small"
              onClick={() => dialogs.open({ kind: "addMembers", orgId: org.id })}
            >
              <UserPlus size={14} aria-hidden />
              Add members
            </button>
          )
        }
      >
        <Directory orgId={org.id} />
      </Card>
    </PageFrame>
  );
}

/**
 * Holds two sources side by side, the full list and the search result, and hands one of them to
 * Loaded. Both stay mounted as hooks, so clearing the field returns to the full list without
 * building it anew.
 */
function Directory({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const everybody = useServedData(memberLists, orgId);
  // What was found is looked for again whenever somebody in the community has changed.
  const search = useSearch(
    async (words) => (words ? fetchCommunityMembers(engine, orgId, words) : []),
    [engine, orgId, everybody.data],
  );
  // Typing nothing but blanks does not count as searching, so the full list stays on view.
  const isSearching = search.typed.trim() !== "";
  // The banner below gets this source's error only while the source also has data, so a failed
  // refresh is told above the list that is still shown.
  const shown = isSearching ? search : everybody;
  return (
    <>
      <SearchField
        label="Search people"
        placeholder="Search by name or @username"
        maxLength={40}
        value={search.typed}
        onValue={search.setTyped}
      />
      <ErrorBanner text={shown.data && shown.error} />
      <Loaded from={shown} shape={<SkeletonRows of="people" count={8} />}>
        {(members) => <People orgId={orgId} members={members} isCurrent={!isSearching || search.isCurrent} />}
      </Loaded>
    </>
  );
}

interface PeopleProps {
  orgId: string;
  members: readonly MemberRecord[];
  /**
   * Tells whether the members answer what is typed now. It holds for the full list at once, and
   * matters only for the empty message.
   */
  isCurrent: boolean;
}

/**
 * Sorts the members into groups, turns the groups into rows for the list, and draws one PeopleRow
 * per member. All hooks come before the early return for an empty list, so the order of hooks does
 * not depend on the result.
 */
function People({ orgId, members, isCurrent }: PeopleProps) {
  const powers = useMemberPowers(orgId);
  const groups = useMemo(() => groupPeople(members), [members]);
  // Headings appear as soon as one group belongs to a role. If the only group is the one without a
  // role, a lone "Members" heading would say nothing, so it is left out.
  const hasRoles = groups.some(({ role }) => role !== null);
  const rows = useMemo(() => groups.map((group) => describeGroup(group, hasRoles)), [groups, hasRoles]);
  // The callback keeps its identity until powers change, so a render for another reason does not
  // hand the list a new row function.
  const row = useCallback((member: MemberRecord) => <PeopleRow powers={powers} member={member} />, [powers]);
  // An empty result from an earlier search shows nothing at all. "No one matches." waits until the
  // result belongs to the present words.
  if (members.length === 0) return isCurrent && <p className="faint">No one matches.</p>;
  return (
    <div className="people-page-list">
      <GroupedList groups={rows} keyOf={idOf} nameOf={nameOf} row={row} />
    </div>
  );
}

/**
 * Defined outside the component, so the list gets the same two functions on every render.
 */
const idOf = ({ id }: MemberRecord) => id;
const nameOf = ({ displayName }: MemberRecord) => displayName;

/**
 * Makes the list's form of one group. The group without a role is called "Members" and keyed
 * "members"; with 12 people its heading reads "Members — 12". The label is passed on even when the
 * heading is left out, and a role without a colour gives null to namePaintStyle.
 */
function describeGroup({ role, members }: PeopleGroup, hasHeading: boolean): RowGroup<MemberRecord> {
  const label = role?.name ?? "Members";
  const heading = hasHeading && (
    <h3 className="group-heading" style={namePaintStyle(role?.color ? [role.color] : null)}>
      <span>
        <Facts of={[label, formatCount(members.length)]} between=" — " />
      </span>
    </h3>
  );
  return { key: role?.id ?? "members", label, heading, items: members };
}
