/** Who changed what in a community, and when. */
import { useCallback, useState } from "react";
import type { OrgActivityEntry } from "../../../contract/communities/community-records";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { ChoiceField } from "../../application/ui/lists/choice-field";
import { usePagedData } from "../../application/ui/lists/list-data";
import { LoadedList } from "../../application/ui/lists/loaded-list";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { formatFullDate } from "../../i18n/dates";
import { SegmentedChips } from "../../settings/profile/look/look-choices";
import { NamedMember } from "../members/named-member";
import { fetchAuditLog } from "../moderation/moderation-api";
import type { OrgDetail } from "../org-records";
import { PERSON, type Person, useMembers } from "../pickers/person-choice";
import "./audit-page.css";

/**
 * Stands first in both lists of filters and is what the page starts with. The wording of an empty
 * log depends on comparing the choice with it.
 */
const EVERYTHING = "";

/**
 * The first of each pair is held as the chosen action and goes into the query; the second is only
 * the label.
 */
const AUDIT_FILTERS = [
  [EVERYTHING, "All"],
  ["member", "Members"],
  ["channel", "Channels"],
  ["category", "Categories"],
  ["role", "Roles"],
  ["invite", "Invites"],
  ["community", "Community"],
  ["report", "Reports"],
] as const;

/**
 * Used where the server lacks the "community-channels" feature. Its values differ as well as its
 * labels: "integration" and "org" stand here, while "category", "community" and "report" don't.
 */
const WORKSPACE_AUDIT_FILTERS = [
  [EVERYTHING, "Everything"],
  ["role", "Roles"],
  ["member", "Members"],
  ["channel", "Channels"],
  ["invite", "Invitations"],
  ["integration", "Apps"],
  ["org", "Workspace"],
] as const;

const keyOf = ({ id }: OrgActivityEntry) => String(id);
/**
 * Serves both the list and the row, so an entry without an actor's name is called "Someone" in
 * both.
 */
const nameOf = ({ actorName }: OrgActivityEntry) => actorName ?? "Someone";

/**
 * The two filters are plain state, and the log is loaded from them. The field for the author is
 * shown only in a community whose directory the user may view; elsewhere the kind of change is the
 * only filter on offer.
 */
export default function AuditLogPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const isCommunity = useServerFeature("community-channels");
  const orgId = detail.org.id;
  const [action, setAction] = useState<string>(EVERYTHING);
  // The whole person is kept because the field shows who is chosen, while the query takes only the
  // id.
  const [author, setAuthor] = useState<Person | null>(null);
  const actorId = author?.id ?? null;
  // The first page is asked for with null, and each older one with the nextBefore of the page
  // ahead of it: after an answer with nextBefore 9, "Older" sends before 9. The filters must stand
  // in the dependencies, since a position in one filtered log means nothing in another.
  const log = usePagedData(
    async (before: number | null) => {
      const query = { before, action: action || null, actorId };
      const { entries, nextBefore } = await fetchAuditLog(engine, orgId, query);
      return { items: entries, next: nextBefore };
    },
    [engine, orgId, action, actorId],
  );
  const findMembers = useMembers(orgId);
  // Keeps one identity through all renders, so the list isn't handed a new row function whenever a
  // filter changes.
  const row = useCallback((entry: OrgActivityEntry) => <EntryRow entry={entry} />, []);
  const isFiltered = action !== EVERYTHING || author !== null;
  return (
    <PageFrame
      title={title}
      lead={`Administrative changes in this ${isCommunity ? "community" : "workspace"}. Message content is never here.`}
    >
      <section className="settings-card titled audit-page" aria-label={title}>
        <SegmentedChips
          label="Kind of change"
          options={isCommunity ? AUDIT_FILTERS : WORKSPACE_AUDIT_FILTERS}
          value={action}
          onChange={setAction}
        />
        {isCommunity && detail.permissions.canViewDirectory && (
          <ChoiceField
            label="Made by"
            kind={PERSON}
            from={findMembers}
            chosen={author}
            none="Anyone"
            onChoose={setAuthor}
          />
        )}
        <ErrorBanner text={log.data && log.error} />
        <LoadedList
          label={title}
          from={log}
          keyOf={keyOf}
          nameOf={nameOf}
          row={row}
          moreLabel="Older"
          empty={<p className="faint">Nothing recorded {isFiltered ? "that matches" : "yet"}.</p>}
        />
      </section>
    </PageFrame>
  );
}

/**
 * The detail is cut at each " · " and follows the date as separate facts: "a · b" gives the date,
 * "a" and "b", and a null detail leaves the date alone. An action such as "role.name_set" reads
 * "role name set".
 */
function EntryRow({ entry }: { entry: OrgActivityEntry }) {
  const { actorId, action, at, detail } = entry;
  const name = nameOf(entry);
  return (
    <div className="person-row">
      <NamedMember
        id={actorId ?? ""}
        displayName={name}
        title={<Facts of={[name, action.replace(/[._]/g, " ")]} />}
        line={<Facts of={[formatFullDate(at), ...(detail?.split(" · ") ?? [])]} />}
      />
    </div>
  );
}
