/** Coming into a public community by answering its questions. Moderators read the answers, and let people in or decline. */
import * as v from "valibot";
import { APPLICATION_LIMITS } from "../../contract/communities/application-records";
import { signedInUser } from "../accounts/sessions";
import { joinOrg } from "../communities/membership";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { baseRev, checkBase } from "../list-revisions";
import { visibleWords } from "../names";
import { demandRoom } from "../org-limits";
import { log } from "../rights/activity-log";
import { checkMayJoin, closed } from "../rights/newcomers";
import { announceOrg, countPeople } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { changeSafety, safetyOf } from "../rights/safety";
import { isBanned } from "../rights/sanctions";
import { demand, orgMemberId, type Standing, Standings, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { noteOf } from "./subject";
import { tellModerators } from "./telling";

interface ApplicationRecord {
  /**
   * A record starts as pending with its last three fields null, and the code here moves it out of
   * pending once. A withdrawal, or an approval by invitation, leaves handledBy null, so a closed
   * record doesn't always name a moderator.
   */
  id: string;
  orgId: string;
  userId: string;
  /** As they were when the person answered them. */
  questions: string[];
  /**
   * Paired with questions by position. The apply route stores a record only if both lists are
   * equally long and no answer is empty.
   */
  answers: string[];
  status: "pending" | "approved" | "denied" | "withdrawn";
  createdAt: number;
  handledAt: number | null;
  handledBy: string | null;
  note: string | null;
}

/**
 * The index holds one status at a time, so the closed list takes one query for each of these.
 */
const CLOSED = ["approved", "denied", "withdrawn"] as const;
/**
 * Limits each query and then the merged list: three closed statuses may bring 600 records, of
 * which 200 are shown.
 */
const MOST_LISTED = 200;

/**
 * Null turns applications off. An empty list is refused, so that applications which are on have at
 * least one question.
 */
const questionsBody = v.object({
  questions: v.nullable(
    v.pipe(
      v.array(v.pipe(visibleWords, v.maxLength(APPLICATION_LIMITS.question))),
      v.minLength(1),
      v.maxLength(APPLICATION_LIMITS.questions),
    ),
  ),
  baseRev,
});
/**
 * Trimming comes before the length check, so spaces at the ends don't count towards the limit, and
 * an answer of spaces alone becomes empty. Empty answers pass here; the apply route refuses them
 * once it knows the questions.
 */
const answersBody = v.object({
  answers: v.pipe(
    v.array(v.pipe(v.string(), v.trim(), v.maxLength(APPLICATION_LIMITS.answer))),
    v.maxLength(APPLICATION_LIMITS.questions),
  ),
});
/**
 * A moderator can't set "withdrawn": that status comes from the applicant or from a ban.
 */
const decisionBody = v.object({ status: v.picklist(["approved", "denied"]), note: noteOf(300) });

/**
 * The order of the index fields matters. Removing by orgId alone or userId alone needs that field
 * first, and createdAt comes last so that lists within one status, or for one person in one
 * community, are in order of time.
 */
function applicationTable({ store }: Service) {
  const applications = store.largeTable<ApplicationRecord>("applications");
  return {
    applications,
    applicationsIn: applications.index("orgId", "status", "createdAt"),
    applicationsOf: applications.index("userId", "orgId", "createdAt"),
  };
}

export function applicationRoutes(service: Service): Routes {
  const { applications, applicationsIn } = applicationTable(service);
  // Gives the caller's standing but demands no right; each route that uses it has to do that
  // itself.
  const open = (call: Call): Standing => {
    const { user } = signedInUser(service, call);
    return standingIn(service, call.param("org"), user.id);
  };
  return {
    "PUT /v1/orgs/:org/application": async (call) => {
      // The body is awaited before anything is looked up. Nothing after it awaits, so no other
      // request's handler runs between the check of the revision and the change.
      const { questions, baseRev } = await call.json(questionsBody);
      const { org, rights, userId } = open(call);
      demand(rights, "workspace.edit", "Only owners and admins can change how people join.");
      // Turning applications off is allowed whatever the visibility; only turning them on needs a
      // public community, as questionsOf ignores the questions of others.
      if (questions && org.visibility !== "public") {
        throw new ApiFailure(400, "invalid_request", "Only public communities take applications.");
      }
      // Has to come before changeSafety, while the stored questions are still those that the
      // client's revision is to be held against.
      checkBase(baseRev, safetyOf(service, org.id).joinQuestions);
      const detail = questions ? "applications on" : "applications off";
      service.store.together(() => {
        changeSafety(service, org.id, { joinQuestions: questions });
        log(service, org.id, userId, { action: "org.update", detail });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },

    "GET /v1/orgs/:org/applications": (call) => {
      const { org, rights } = open(call);
      demand(rights, "members.approve", "You can't see the applications here.");
      // Anything but "closed", a missing status included, means the pending list.
      const isClosed = call.url.searchParams.get("status") === "closed";
      // Who has waited longest comes first.
      const list = (status: ApplicationRecord["status"]) =>
        applicationsIn.list({ orgId: org.id, status }, { limit: MOST_LISTED, descending: isClosed });
      // Each query is sorted by createdAt, so the merged list is sorted anew, by the latest
      // answer: for records handled at 50 and 70 the comparison gives 20, which puts 70 first.
      const shown = isClosed
        ? CLOSED.flatMap(list).sort((one, other) => (other.handledAt ?? 0) - (one.handledAt ?? 0))
        : list("pending");
      // The list leaves out applicants whose account is gone and stops at MOST_LISTED, while the
      // count does neither: with 250 pending, at most 200 are listed and pending says 250.
      return {
        applications: shown
          .slice(0, MOST_LISTED)
          .flatMap((application) => describe(service, application) ?? []),
        pending: applicationsIn.count({ orgId: org.id, status: "pending" }),
      };
    },

    "PATCH /v1/applications/:application": async (call) => {
      const { status, note } = await call.json(decisionBody);
      const { user } = signedInUser(service, call);
      const application = applications.get(call.param("application"));
      // An unknown application and one in a community where the caller has no standing get the
      // same 404. Only somebody with a standing there learns that the right is missing.
      const standing = application && new Standings(service, user.id).in(application.orgId);
      if (!standing) throw gone();
      demand(standing.rights, "members.approve", "You can't answer applications here.");
      // Checked before checkMayLetIn, so that a late moderator learns of the earlier answer and
      // not of a ban or a full community.
      if (application.status !== "pending") throw handled(service, application);
      // Declining needs none of these checks, so it works for a banned person or in a full
      // community too.
      if (status === "approved") checkMayLetIn(service, application);
      const answered = service.store.together(() => {
        const action = status === "approved" ? "member.approve" : "member.decline";
        log(service, application.orgId, user.id, { action, target: application.userId, detail: note });
        const handled = { status, note, handledAt: service.now(), handledBy: user.id };
        const changed = applications.update(application.id, handled);
        // The record is approved before the person joins, so closeApplicationOf finds nothing
        // pending should joining call it.
        if (status === "approved") letIn(service, standing.org, application.userId);
        return changed;
      });
      if (status === "approved") announceOrg(service, application.orgId);
      tellBoth(service, standing.org, application);
      return { application: describe(service, answered) };
    },

    "POST /v1/communities/:org/apply": async (call) => {
      const { answers } = await call.json(answersBody);
      const { user } = signedInUser(service, call);
      const org = orgTables(service).orgs.get(call.param("org"));
      // Stays empty for an unknown community, one that isn't public and one without questions; all
      // three get the same 404.
      const questions = org && questionsOf(service, org);
      if (!questions) throw new ApiFailure(404, "not_found", "This community doesn't take applications.");
      if (isMember(service, org.id, user.id)) {
        throw new ApiFailure(409, "already_member", "You're in this community already.");
      }
      checkMayJoin(service, org.id, user.id);
      const last = lastApplication(service, org.id, user.id);
      // While an application is pending, a second attempt gets the first one back and its new
      // answers are dropped. This comes before the answers are checked, so even incomplete ones
      // get that reply. It also keeps a person to one pending application in a community.
      if (last?.status === "pending") return { application: describe(service, last), repeated: true };
      // With three questions, two answers fail by their number, and "yes", "", "no" fail by the
      // empty one.
      if (answers.length !== questions.length || answers.includes("")) {
        throw new ApiFailure(400, "answers_missing", "Answer every question.");
      }
      const application = applications.put({
        id: newId("app"),
        orgId: org.id,
        userId: user.id,
        questions,
        answers,
        status: "pending",
        createdAt: service.now(),
        handledAt: null,
        handledBy: null,
        note: null,
      });
      tellBoth(service, org, application);
      return { application: describe(service, application) };
    },

    "DELETE /v1/applications/:application": (call) => {
      const { user } = signedInUser(service, call);
      const application = applications.get(call.param("application"));
      const org = application && orgTables(service).orgs.get(application.orgId);
      // Only the applicant may withdraw. Everybody else, moderators included, is told the same as
      // for an unknown id.
      if (!org || application.userId !== user.id) throw gone();
      if (application.status !== "pending") throw handled(service, application);
      withdraw(service, application);
      tellBoth(service, org, application);
      return { ok: true };
    },
  };
}

function gone(): ApiFailure {
  return new ApiFailure(404, "not_found", "That application isn't there any more.");
}

/** Another moderator was faster, or the applicant. Whoever comes too late learns which answer counts. */
function handled(service: Service, { status, handledBy, userId }: ApplicationRecord): ApiFailure {
  // The fallback names serve where no account is found, such as a moderator who has left the
  // service since.
  const name = service.users.get(handledBy ?? "")?.displayName ?? "Somebody else";
  const applicant = service.users.get(userId)?.displayName ?? "this person";
  // Both callers come here only when the status isn't pending; that entry is there so that each
  // status has a message.
  const messages = {
    pending: "It waits for an answer again.",
    approved: `${name} has let ${applicant} in already, and that counts.`,
    denied: `${name} has declined ${applicant} already, and that counts.`,
    withdrawn: "It was withdrawn meanwhile.",
  };
  return new ApiFailure(409, "already_handled", messages[status]);
}

/** Null where people come in the usual way. */
export function questionsOf(service: Service, { id, visibility }: OrgRecord): string[] | null {
  // Questions may still be stored for a community that is no longer public; they don't count until
  // it is public again.
  return visibility === "public" ? safetyOf(service, id).joinQuestions : null;
}

/**
 * The newest by createdAt, or undefined if the person has never applied here. Looking at the
 * newest is enough to find a pending one, since the apply route adds none while the last is
 * pending.
 */
export function lastApplication(
  service: Service,
  orgId: string,
  userId: string,
): ApplicationRecord | undefined {
  const { applicationsOf } = applicationTable(service);
  return applicationsOf.list({ userId, orgId }, { limit: 1, descending: true })[0];
}

function isMember(service: Service, orgId: string, userId: string): boolean {
  return orgTables(service).members.get(orgMemberId(orgId, userId)) !== undefined;
}

/** A moderator vouches for somebody with a new account, but doesn't undo a ban or a lock by the way. */
function checkMayLetIn(service: Service, { orgId, userId }: ApplicationRecord): void {
  if (isBanned(service, "bans", orgId, userId)) {
    throw new ApiFailure(403, "banned", "This person is banned. Lift the ban first.");
  }
  // What closed returns is a failure to be thrown here, not a yes or no. Bans, locks and room are
  // looked at when the moderator approves, as each may have changed since the person applied.
  const obstacle = closed(service, orgId);
  if (obstacle) throw obstacle;
  demandRoom(service, orgId, "members", { used: () => countPeople(service, orgId) });
}

function letIn(service: Service, org: OrgRecord, userId: string): void {
  // The person may have come in another way while the application waited; then the approval stands
  // without a second joining.
  if (!isMember(service, org.id, userId)) joinOrg(service, org, { userId });
}

/** The applicant's pages show the community as soon as they are in. */
function tellBoth(service: Service, org: OrgRecord, { userId }: ApplicationRecord): void {
  tellModerators(service, org, "members.approve", "org.applications");
  service.realtime.sendToUsers([userId], { t: "org.application" });
}

/**
 * Neither checks that the application is pending nor tells anybody: callers do the first
 * beforehand and, where needed, the second afterwards.
 */
function withdraw(service: Service, { id }: ApplicationRecord): void {
  applicationTable(service).applications.update(id, { status: "withdrawn", handledAt: service.now() });
}

/** For somebody who is banned while they wait. */
export function withdrawApplicationsOf(service: Service, orgId: string, userId: string): void {
  // Sends no word of it, because the ban route calls this inside its store step and tells the
  // moderators after that.
  const last = lastApplication(service, orgId, userId);
  if (last?.status === "pending") withdraw(service, last);
}

/** Whoever comes in by an invitation while they wait has been let in. */
export function closeApplicationOf(service: Service, org: OrgRecord, userId: string): void {
  const last = lastApplication(service, org.id, userId);
  // People who never applied, or whose last application is closed, are left as they are.
  if (last?.status !== "pending") return;
  applicationTable(service).applications.update(last.id, { status: "approved", handledAt: service.now() });
  tellBoth(service, org, last);
}

/** Null for somebody who has left the service. */
function describe(service: Service, application: ApplicationRecord) {
  // The two ids are taken out and replaced by what a page can show: a user object for the
  // applicant, and for the handler a name, which is undefined if nobody is found.
  const { userId, handledBy, ...shown } = application;
  const user = service.users.get(userId);
  if (!user) return null;
  const { id, username, displayName } = user;
  const handledByName = service.users.get(handledBy ?? "")?.displayName;
  return { ...shown, user: { id, username, displayName }, handledByName };
}

/** For an account that ends. */
export function forgetApplicationsOf(service: Service, userId: string): void {
  applicationTable(service).applicationsOf.removeAll({ userId });
}

/** For a community that ends. */
export function forgetApplicationsIn(service: Service, orgId: string): void {
  applicationTable(service).applicationsIn.removeAll({ orgId });
}
