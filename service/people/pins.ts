/** Small pictures that a community makes for its members to wear on their profiles. */
import { randomBytes } from "node:crypto";
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { answerList } from "../long-answer";
import { visibleName } from "../names";
import { answerPicture, keepPicture } from "../pictures";
import { log } from "../rights/activity-log";
import { announceOrg, memberIdsOfOrg } from "../rights/org-members";
import { demand, orgMemberId, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announcePerson } from "./announce";
import { pictureForm } from "./picture-form";
import { type PinHolderRecord, type PinRecord, pinTables, removePin } from "./pin-records";

/**
 * Counted for each community when a pin is made, and told to clients as the limit in the list.
 */
const MOST_PINS = 30;
/**
 * In bytes, 524288 of them; it bounds what is read of an uploaded body.
 */
const LARGEST = 512 * 1024;
/**
 * Both ends are allowed: 64 and 512 pass, 63 and 513 don't.
 */
const SIDES = { min: 64, max: 512 };

/**
 * Order matters in these pipes: the lengths are measured on what visibleName and trim hand on, not
 * on what was sent.
 */
const textsOfPin = v.object({
  name: v.pipe(visibleName, v.minLength(2), v.maxLength(32)),
  description: v.nullable(v.pipe(v.string(), v.trim(), v.maxLength(120))),
});

/**
 * The routes under a community share the helpers below: open finds the caller's standing, managed
 * adds the right to edit, and pinIn ties the pin to that community. A route that changes something
 * goes through managed before it writes.
 */
export function pinRoutes(service: Service): Routes {
  const { pins, holders, holdersOf } = pinTables(service);
  const open = (call: Call) => standingIn(service, call.param("org"), signedInUser(service, call).user.id);
  const managed = (call: Call) => {
    const standing = open(call);
    demand(standing.rights, "workspace.edit", "Only owners and admins can change the community's pins.");
    return standing;
  };
  // Pins are looked up by id alone, so comparing the community keeps an admin of one from changing
  // another's pins. An unknown pin gives undefined, which differs from org.id too, and gets the
  // same 404.
  const pinIn = (call: Call, { org }: Standing): PinRecord => {
    const pin = pins.get(call.param("pin"));
    if (pin?.orgId !== org.id) throw new ApiFailure(404, "not_found", "That pin isn't there any more.");
    return pin;
  };
  /** Gives or takes a pin. What is so already stays as it is. */
  const award = (call: Call, action: string, isGiven: boolean, work: (holder: PinHolderRecord) => void) => {
    const standing = managed(call);
    const { org, userId: actorId } = standing;
    const { id: pinId, name } = pinIn(call, standing);
    const userId = call.param("user");
    // Asked for taking as well as for giving, so somebody who has left gets a 404 either way.
    if (!orgTables(service).members.get(orgMemberId(org.id, userId))) {
      throw new ApiFailure(404, "not_found", "That person isn't in the community any more.");
    }
    // Made of both ids, so a person can hold the same pin only once.
    const id = `${pinId}:${userId}`;
    // Giving to a holder compares true with true, and taking from somebody without the pin
    // compares false with false. Both answer ok without a log entry or an announcement.
    if ((holders.get(id) !== undefined) === isGiven) return { ok: true };
    // The holder's record and the log entry are written in one block, and the announcements wait
    // until it is done, so listeners who ask again find the new state.
    service.store.together(() => {
      work({ id, pinId, orgId: org.id, userId, awardedAt: service.now() });
      log(service, org.id, actorId, { action, target: userId, detail: name });
    });
    announcePerson(service, userId);
    announceOrg(service, org.id);
    return { ok: true };
  };

  return {
    "GET /v2/orgs/:org/pins": (call) => {
      const { org, rights } = open(call);
      // One pass counts for all pins of the community. A pin that no present member holds is
      // missing from the map and is shown with 0.
      const counts = countHolders(service, org.id);
      const known = pins.listBy("orgId", org.id);
      return {
        pins: known.map((pin) => describe(pin, counts.get(pin.id) ?? 0)),
        canManage: rights.has("workspace.edit"),
        limit: MOST_PINS,
      };
    },

    "POST /v2/orgs/:org/pins": async (call) => {
      const query = call.url.searchParams;
      const texts = { name: query.get("name") ?? "", description: query.get("description") };
      const { name, description } = readTexts(texts);
      managed(call); // strangers don't get to send pictures
      const bytes = await call.bytes(LARGEST);
      // Asked again because reading the body takes time, in which the caller may have lost the
      // right. From here on nothing is awaited, so two uploads can't both pass the limit below for
      // the last free place.
      const { org, userId } = managed(call);
      // With 29 pins there the next one is made; with 30 it is refused.
      if (pins.listBy("orgId", org.id).length >= MOST_PINS) {
        throw new ApiFailure(403, "limit_reached", `A community has up to ${MOST_PINS} pins.`);
      }
      const animated = checkPicture(bytes);
      // Eight random bytes give 16 hex digits after the prefix. The picture is kept under the same
      // id, which is how the image route finds it.
      const id = `p_${randomBytes(8).toString("hex")}`;
      // A description of nothing but blanks is trimmed away and stored as null, like one that
      // wasn't sent.
      const pin = { id, orgId: org.id, name, description: description || null, animated };
      const made = { ...pin, createdAt: service.now() };
      service.store.together(() => {
        keepPicture(service, id, "face", bytes);
        pins.put(made);
        log(service, org.id, userId, { action: "org.pin.create", detail: name });
      });
      announceOrg(service, org.id);
      // Nobody can hold a pin that was just made, so there is nothing to count.
      return { pin: describe(made, 0) };
    },

    "DELETE /v2/orgs/:org/pins/:pin": (call) => {
      const standing = managed(call);
      const { org, userId } = standing;
      const pin = pinIn(call, standing);
      service.store.together(() => {
        removePin(service, pin);
        log(service, org.id, userId, { action: "org.pin.delete", detail: pin.name });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },

    "GET /v2/orgs/:org/pins/:pin/holders": (call) =>
      answerList(service, call, "holders", function* () {
        // A generator's body starts when its first item is drawn, so these checks run then and not
        // when answerList is called.
        const standing = open(call);
        demand(standing.rights, "members.view", "You can't browse this community's members.");
        const { members } = orgTables(service);
        for (const id of holdersOf.ids({ pinId: pinIn(call, standing).id })) {
          const holder = holders.get(id);
          // Each step may find nothing: the holder's record can be gone, the person can have left,
          // or the account can have ended. The entry is then null, so there is still one for each
          // id.
          const member = holder && members.get(orgMemberId(holder.orgId, holder.userId));
          const user = member && service.users.get(member.userId);
          yield user
            ? {
                userId: user.id,
                username: user.username,
                displayName: user.displayName,
                awardedAt: holder.awardedAt,
              }
            : null;
        }
      }),

    "PUT /v2/orgs/:org/pins/:pin/holders/:user": (call) =>
      award(call, "member.pin.give", true, (holder) => holders.put(holder)),
    "DELETE /v2/orgs/:org/pins/:pin/holders/:user": (call) =>
      award(call, "member.pin.take", false, ({ id }) => holders.remove(id)),

    // Profiles name it as a plain picture, so nobody signs in for it. Other pictures lie beside these, by their own ids.
    "GET /v2/pins/:pin/image": (call) => {
      // The lookup keeps this open route to pins: the id of any other picture ends in a 404 before
      // answerPicture is asked.
      const pin = pins.get(call.param("pin"));
      if (!pin) throw new ApiFailure(404, "not_found", "There is no such pin.");
      return answerPicture(service, pin.id);
    },
  };
}

function readTexts(texts: v.InferInput<typeof textsOfPin>): v.InferOutput<typeof textsOfPin> {
  // Reading stops at the first issue, which is therefore the one that is told.
  const result = v.safeParse(textsOfPin, texts, { abortEarly: true, message: "" });
  if (result.success) return result.output;
  const message = result.issues[0].message || "A pin's name has 2 to 32 characters.";
  throw new ApiFailure(400, "invalid_request", message);
}

/** Answers whether it moves. */
function checkPicture(bytes: Buffer): boolean {
  // The form is read from the bytes themselves; the content type that the client names plays no
  // part.
  const form = pictureForm(bytes);
  if (!form) throw new ApiFailure(400, "invalid_picture", "Pins are PNG, WebP or GIF images.");
  const { width, height, isMoving } = form;
  if (width !== height) {
    throw new ApiFailure(400, "invalid_picture", `Pins are square; that image is ${width} × ${height}.`);
  }
  // The sides are equal by now, so checking the width covers the height. An image of 600 × 500
  // never gets here and hears about its shape instead.
  if (width < SIDES.min || width > SIDES.max) {
    const message = `Pins are ${SIDES.min} to ${SIDES.max} pixels square (128 × 128 works well).`;
    throw new ApiFailure(400, "invalid_picture", message);
  }
  return isMoving;
}

/** Only those who are still there. */
function countHolders(service: Service, orgId: string): ReadonlyMap<string, number> {
  // A holder's record may belong to somebody who has left. With three holders of whom one is gone,
  // the pin counts 2.
  const members = new Set(memberIdsOfOrg(service, orgId));
  const counts = new Map<string, number>();
  for (const { pinId, userId } of pinTables(service).holdersIn.list({ orgId })) {
    if (members.has(userId)) counts.set(pinId, (counts.get(pinId) ?? 0) + 1);
  }
  return counts;
}

/**
 * The form in which clients get a pin. The image's address is derived from the id and not stored,
 * so it has to match the image route above.
 */
function describe({ id, name, description, animated, createdAt }: PinRecord, holders: number) {
  return { id, name, description, imageUrl: `/v2/pins/${id}/image`, animated, holders, createdAt };
}
