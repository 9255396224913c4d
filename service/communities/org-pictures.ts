/** A community's picture and banner. */
import type { PictureUse } from "../../contract/pictures/picture-rules";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { answerPicture, keepPicture, nextRevision, receivePicture, removePicture } from "../pictures";
import { log } from "../rights/activity-log";
import { announceOrg } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { demand, Standings, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";

const MB = 1024 * 1024;

/**
 * What sets photo and banner apart, so that one set of handlers serves both. `member` names the
 * field of the community's record that holds the revision, and the limits are in bytes.
 */
interface Kind {
  member: "photoRev" | "bannerRev";
  action: "org.photo" | "org.banner";
  use: PictureUse;
  limits: { still: number; moving: number };
  idOf(org: OrgRecord): string;
}

/**
 * A still photo may have 524,288 bytes, half of `MB`.
 */
const PHOTO: Kind = {
  member: "photoRev",
  action: "org.photo",
  use: "face",
  limits: { still: MB / 2, moving: 4 * MB },
  idOf: ({ id }) => id,
};
const BANNER: Kind = {
  member: "bannerRev",
  action: "org.banner",
  use: "banner",
  limits: { still: MB, moving: 6 * MB },
  // The suffix keeps the banner from overwriting the photo, which is stored under the bare id.
  // `removeOrg` spells out both ids itself, so a change here has to be made there too.
  idOf: ({ id }) => `${id} banner`,
};

export function orgPictureRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/photo": (call) => show(service, call, PHOTO),
    "PUT /v1/orgs/:org/photo": (call) => put(service, call, PHOTO),
    "DELETE /v1/orgs/:org/photo": (call) => remove(service, call, PHOTO),
    "GET /v1/orgs/:org/banner": (call) => show(service, call, BANNER),
    "PUT /v1/orgs/:org/banner": (call) => put(service, call, BANNER),
    "DELETE /v1/orgs/:org/banner": (call) => remove(service, call, BANNER),
  };
}

/** Anybody may look at a public community before joining. */
function show(service: Service, call: Call, { idOf }: Kind) {
  const { user } = signedInUser(service, call);
  const org = orgTables(service).orgs.get(call.param("org"));
  // A private community that the user isn't in and an id that doesn't exist get the same 404, so
  // the answer doesn't tell them apart.
  const isSeen = org?.visibility === "public" || (org && new Standings(service, user.id).in(org.id));
  if (!org || !isSeen) throw new ApiFailure(404, "not_found", "That community isn't available to you.");
  return answerPicture(service, idOf(org));
}

function put(service: Service, call: Call, kind: Kind) {
  // Standing and rights are read in the callback, so they are those at the moment the picture is
  // stored.
  return receivePicture(service, call, kind.limits, (sent) =>
    change(service, call, kind, (org) => {
      keepPicture(service, kind.idOf(org), kind.use, sent);
      // The new revision is worked out from the old one and returned for `change` to write.
      return nextRevision(service, org[kind.member]);
    }),
  );
}

function remove(service: Service, call: Call, kind: Kind) {
  return change(service, call, kind, (org) => {
    removePicture(service, kind.idOf(org));
    // A null revision is also what a new community starts with: no picture.
    return null;
  });
}

function change(
  service: Service,
  call: Call,
  { member, action }: Kind,
  work: (org: OrgRecord) => number | null,
) {
  const { user } = signedInUser(service, call);
  const { org, rights } = standingIn(service, call.param("org"), user.id);
  demand(rights, "workspace.edit", "Only owners and admins can change the community.");
  // `work` runs inside `together`, so the picture, its revision and the log entry are changed in
  // one go. The announcement follows once that is done.
  service.store.together(() => {
    orgTables(service).orgs.update(org.id, { [member]: work(org) });
    log(service, org.id, user.id, { action });
  });
  announceOrg(service, org.id);
  return { ok: true };
}
