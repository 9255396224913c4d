/** The look that people give themselves. A device that starts from an older one is told, so that nothing is lost. */
import * as v from "valibot";
import {
  AVATAR_EFFECTS,
  COLLECTIBLE_CATEGORIES,
  NAME_EFFECTS,
} from "../../../contract/people/collectible-records";
import { NAME_FONTS, type ProfileStyle } from "../../../contract/people/people-records";
import { equipCollectible, mergeStylePatch } from "../../../contract/people/profile-style";
import { colour, lowerCaseColour } from "../../../contract/reading/record";
import type { UserRecord } from "../../accounts/records";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import { standingIn } from "../../rights/standing";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { announcePerson } from "../announce";
import { changeProfile, profileOf } from "../records";
import { ownsCollectible } from "./collectibles";
import { COLLECTION } from "./collection";
import { isArtist } from "./decoration-records";
import { isDecoration } from "./decorations";

/**
 * An empty list is refused, so null is the only way to say that there are no colours.
 */
const colours = (most: number, schema: typeof colour | typeof lowerCaseColour) =>
  v.nullable(v.pipe(v.array(schema), v.minLength(1), v.maxLength(most)));

/**
 * A key may be missing, and a key that is there may be null. The two stay distinct up to
 * mergeStylePatch, so a default filled in here would make untouched fields look changed.
 */
const changes = v.partial(
  v.object({
    decoration: v.nullable(v.string()),
    effect: v.nullable(v.picklist(AVATAR_EFFECTS)),
    accent: v.nullable(lowerCaseColour),
    nameFont: v.nullable(v.picklist(NAME_FONTS)),
    nameColors: colours(3, colour),
    nameEffect: v.nullable(v.picklist(NAME_EFFECTS)),
    tagOrgId: v.nullable(v.string()),
    themeColors: colours(2, lowerCaseColour),
    shownBadge: v.nullable(v.picklist(["bug-hunter", "artist", "none"])),
  }),
);
/**
 * The revision is optional here, and a save without it skips the comparison in save. The slots
 * body below demands it.
 */
const styleBody = v.object({ ...changes.entries, baseStyleRevision: v.optional(v.string()) });

const slotsBody = v.object({
  baseStyleRevision: v.string(),
  slots: v.record(v.picklist(COLLECTIBLE_CATEGORIES), v.nullable(v.string())),
});

export function lookRoutes(service: Service): Routes {
  // The one way by which both routes write a look. Reading, comparing and writing happen without
  // an await between them, so no other save can come in between. With revision 7 stored, a device
  // that sends "7" writes 8, and a second one that also sends "7" gets the 409. Rights aren't
  // checked here: callers do that first.
  const save = (
    user: UserRecord,
    baseRevision: string | undefined,
    change: (style: ProfileStyle) => ProfileStyle,
  ) => {
    const { style, styleRev } = profileOf(service, user.id);
    if (baseRevision !== undefined && baseRevision !== String(styleRev)) {
      const message = "Your look was changed on another device. Load it again first.";
      throw new ApiFailure(409, "stale_style", message);
    }
    changeProfile(service, user.id, { style: change(style), styleRev: styleRev + 1 });
    announcePerson(service, user.id);
    return describeLook(service, user.id);
  };
  return {
    "PUT /v1/users/me/profile-style": async (call) => {
      // The revision is split off so that it isn't merged into the style as if it were part of the
      // look.
      const { baseStyleRevision, ...patch } = await call.json(styleBody);
      const { user } = signedInUser(service, call);
      checkPatch(service, user.id, patch);
      return save(user, baseStyleRevision, (style) => mergeStylePatch(style, patch));
    },

    "GET /v2/users/me/profile-customization": (call) =>
      describeLook(service, signedInUser(service, call).user.id),

    "PATCH /v2/users/me/profile-customization": async (call) => {
      const { baseStyleRevision, slots } = await call.json(slotsBody);
      const { user } = signedInUser(service, call);
      // A category that isn't named stays as it is, while null means taking off what is worn
      // there. Every item is checked in this step, before save is called, so one that isn't owned
      // refuses the whole request and changes nothing.
      const worn = COLLECTIBLE_CATEGORIES.filter((category) => slots[category] !== undefined).map(
        (category) => {
          const id = slots[category] ?? null;
          return { category, collectible: id === null ? null : ownedItem(service, user.id, category, id) };
        },
      );
      // Each category builds on the look that the one before it left, in the order of
      // COLLECTIBLE_CATEGORIES and not of the request. However many slots change, the revision
      // goes up by one.
      return save(user, baseStyleRevision, (style) =>
        worn.reduce(
          (look, { category, collectible }) => equipCollectible(look, collectible, category),
          style,
        ),
      );
    },
  };
}

function describeLook(service: Service, userId: string) {
  const { style, styleRev } = profileOf(service, userId);
  // Sent as a string, the form in which save compares it when a device sends it back.
  return { profileStyle: style, styleRevision: String(styleRev) };
}

/** People wear what is theirs. */
function checkPatch(service: Service, userId: string, patch: v.InferOutput<typeof changes>): void {
  const { decoration, tagOrgId, shownBadge } = patch;
  // Null and a missing key both pass without a check, since taking something off needs no right to
  // it.
  if (decoration && !isDecoration(service, decoration)) {
    throw new ApiFailure(404, "not_found", "That decoration isn't there any more.");
  }
  if (tagOrgId && standingIn(service, tagOrgId, userId).org.tag === null) {
    throw new ApiFailure(409, "no_tag", "That community has no tag.");
  }
  // Null and "none" can be chosen by everybody. The other two are checked at the moment of saving;
  // for the artist badge, withdraw in the decorations clears it later when the last one goes.
  const isEarned =
    !shownBadge ||
    shownBadge === "none" ||
    (shownBadge === "artist" ? isArtist(service, userId) : profileOf(service, userId).isBugHunter);
  if (!isEarned) throw new ApiFailure(403, "badge_not_earned", "You don't have that badge yet.");
}

function ownedItem(service: Service, userId: string, category: string, id: string) {
  // Id and category must both fit, so an item can't be put into the slot of another category by
  // naming its id there.
  const item = COLLECTION.find((candidate) => candidate.id === id && candidate.category === category);
  if (!item || !ownsCollectible(service, userId, id)) {
    throw new ApiFailure(403, "not_owned", "Collect every selected item before applying.");
  }
  const { name, version, recipe } = item;
  // Only what describes the item goes on to the look; price, rarity and availability stay in the
  // catalogue.
  return { id, name, category: item.category, version, recipe };
}
