/** What each user has arranged in their workspaces: one document for each, which their devices change in turn. */
import * as v from "valibot";
import {
  EMPTY_WORKSPACE_PREFS,
  PERSONAL_WORKSPACE,
  WorkspacePrefs,
} from "../../contract/conversations/workspace-prefs";
import type { UserRecord } from "../accounts/records";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { tellOtherDevices } from "../other-devices";
import { standingIn } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";

/**
 * Handed to call.json as the limit for the body of a PUT, which carries a whole document at once.
 */
const LONGEST_DOCUMENT = 1024 * 1024;

interface PreferencesRecord {
  /** The user's and the workspace's. */
  id: string;
  /**
   * Kept beside the id, although that contains both, because the removals at the end of an account
   * or a community compare these fields.
   */
  userId: string;
  workspaceId: string;
  /** Grows by one at each change; 0 is a document that nobody has changed yet. */
  rev: number;
  prefs: WorkspacePrefs;
}

function preferenceTable({ store }: Service) {
  return store.table<PreferencesRecord>("preferences");
}

/** Undefined for somebody who has arranged nothing there. */
export function preferencesOf(
  service: Service,
  userId: string,
  workspaceId: string,
): WorkspacePrefs | undefined {
  return preferenceTable(service).get(recordId(userId, workspaceId))?.prefs;
}

const recordId = (userId: string, workspaceId: string) => `${userId}:${workspaceId}`;

const putBody = v.object({ baseRev: v.pipe(v.number(), v.integer()), prefs: WorkspacePrefs });

export function preferenceRoutes(service: Service): Routes {
  const documents = preferenceTable(service);

  // Reading never creates a record: whoever has none gets revision 0 with empty preferences, and
  // only a PUT stores something.
  const documentOf = (call: Call, { id: userId }: UserRecord): PreferencesRecord => {
    const workspaceId = call.param("workspace");
    // The personal workspace belongs to no community, so there is no standing to ask for. For
    // others, standingIn throws for somebody who isn't in it.
    if (workspaceId !== PERSONAL_WORKSPACE) standingIn(service, workspaceId, userId);
    const id = recordId(userId, workspaceId);
    return documents.get(id) ?? { id, userId, workspaceId, rev: 0, prefs: EMPTY_WORKSPACE_PREFS };
  };

  return {
    "GET /v1/me/preferences/:workspace": (call) =>
      describe(documentOf(call, signedInUser(service, call).user)),

    "PUT /v1/me/preferences/:workspace": async (call) => {
      // The body is awaited first. From here to the put nothing waits, so two requests can't both
      // pass the check on the same revision.
      const { baseRev, prefs } = await call.json(putBody, LONGEST_DOCUMENT);
      const { user, session } = signedInUser(service, call);
      const current = documentOf(call, user);
      // Any difference is refused, a higher number too. With revision 3 stored, only baseRev 3 is
      // taken and becomes 4.
      if (baseRev !== current.rev) {
        const message = "Another device has changed this in the meantime.";
        throw new ApiFailure(409, "stale_preferences", message, { current: describe(current) });
      }
      // The new preferences replace the old ones whole; nothing is merged.
      const changed = documents.put({ ...current, rev: current.rev + 1, prefs });
      const frame = { t: "prefs.updated", workspaceId: current.workspaceId };
      // The frame names the workspace but doesn't carry the document.
      tellOtherDevices(service, user.id, session, frame);
      return describe(changed);
    },
  };
}

function describe({ workspaceId, rev, prefs }: PreferencesRecord) {
  return { workspaceId, rev, prefs };
}

/** For an account that ends. */
export function removePreferencesOf(service: Service, userId: string): void {
  preferenceTable(service).removeWhere((record) => record.userId === userId);
}

/** For a community that ends. */
export function removePreferencesIn(service: Service, orgId: string): void {
  preferenceTable(service).removeWhere(({ workspaceId }) => workspaceId === orgId);
}
