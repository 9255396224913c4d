/** Avatar decorations: the drawn ones, those that people made, and everybody's favourites. */
import { randomInt } from "node:crypto";
import * as v from "valibot";
import { AVATAR_FRAMES, isAvatarFrame } from "../../../contract/people/collectible-records";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { visibleName } from "../../names";
import { answerPicture, keepPicture, removePicture } from "../../pictures";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { announcePerson } from "../announce";
import { answerDrawing, lasting } from "../answer-drawing";
import { pictureForm } from "../picture-form";
import { changeProfile, profileOf, profileTable } from "../records";
import { sightOf } from "../sight";
import { DECORATION_ART } from "./artwork";
import {
  type DecorationRecord,
  decorationTable,
  isArtist,
  isReviewed,
  reviewedUntil,
} from "./decoration-records";
import { decorationTemplate } from "./decoration-template";

const LARGEST = 1.5 * 1024 * 1024;
/**
 * Both ends are allowed: 128 by 128 passes, and so does 1024 by 1024.
 */
const SIDES = { least: 128, most: 1024 };
/**
 * Counts only decorations still under review, so a place comes free when a review ends or when the
 * maker withdraws one.
 */
const MOST_WAITING = 3;
const MOST_WAITING_OF_ARTISTS = 6;
const MOST_FAVORITES = 100;

/**
 * The length is counted in UTF-16 units, so an emoji outside the basic plane takes two or more of
 * the 32.
 */
const nameSchema = v.pipe(visibleName, v.minLength(2), v.maxLength(32));

interface FavoritesRecord {
  /** The user's. */
  id: string;
  /**
   * Ids in the order in which they were added, the latest last, without duplicates.
   */
  decorations: string[];
}

function favoritesTable({ store }: Service) {
  return store.table<FavoritesRecord>("decoration-favorites");
}

export function decorationRoutes(service: Service): Routes {
  const { decorations, decorationsByAge, decorationsOf } = decorationTable(service);
  // The shared path for adding and removing a favourite. The callback gets the present list and
  // the id, and returns the whole new list, which replaces the stored one.
  const changeFavorites = (call: Call, change: (ids: readonly string[], id: string) => string[]) => {
    const { user } = signedInUser(service, call);
    const id = call.param("id");
    if (!isDecoration(service, id)) throw notFound();
    const table = favoritesTable(service);
    // The new list is worked out before put is called, so when the callback throws at the limit
    // the stored favourites stay as they were. Somebody without a record starts from an empty
    // list.
    table.put({ id: user.id, decorations: change(table.get(user.id)?.decorations ?? [], id) });
    return { ok: true };
  };
  return {
    "GET /v2/decorations": (call) => {
      signedInUser(service, call);
      const drawn = Object.entries(DECORATION_ART).map(([id, { name }]) => {
        return { id, name, kind: "vantro", animated: false, imageUrl: imagePath(id), creator: null };
      });
      const made = decorationsByAge.list({}, { before: reviewedUntil(service) });
      return {
        decorations: [...drawn, ...made.map((decoration) => describe(service, decoration))],
        classic: AVATAR_FRAMES,
        templateUrl: "/v2/decorations/template",
      };
    },

    "GET /v2/decorations/template": () => lasting("image/png", decorationTemplate()),

    "GET /v2/decorations/mine": (call) => {
      const { user } = signedInUser(service, call);
      const made = decorationsOf.list({ userId: user.id }, { descending: true });
      return {
        submissions: made.map((decoration) => describeSubmission(service, decoration)),
        artist: isArtist(service, user.id),
        pendingLimit: mostWaiting(service, user.id),
        pending: made.filter((decoration) => !isReviewed(service, decoration)).length,
      };
    },

    "POST /v2/decorations": async (call) => {
      // The only await of this route. The user is looked up after it, so the session counts as it
      // stands once the upload is in. From there to the write nothing is awaited, so two uploads
      // at the same time can't both be counted before either is stored.
      const bytes = await call.bytes(LARGEST);
      const { user } = signedInUser(service, call);
      const name = v.safeParse(nameSchema, call.url.searchParams.get("name"));
      if (!name.success)
        throw new ApiFailure(400, "invalid_name", "A decoration's name has 2 to 32 letters.");
      const isMoving = checkedForm(bytes);
      // Somebody who isn't an artist and made three within the last minute is refused the fourth.
      // Once the first of them passes its review they count as an artist, and the limit rises to
      // six.
      const waiting = decorationsOf.count({ userId: user.id }, { after: reviewedUntil(service) });
      if (waiting >= mostWaiting(service, user.id)) {
        throw new ApiFailure(
          409,
          "too_many_waiting",
          "Wait until your other decorations have been reviewed.",
        );
      }
      // The time of creation decides alone when the review is over; isWaiting only keeps the
      // record on the list of announceReviewed until the maker is told.
      const decoration = {
        id: newDecorationId(),
        userId: user.id,
        name: name.output,
        isMoving,
        createdAt: service.now(),
        isWaiting: true,
      };
      // Record and picture belong together: the image route finds the record first and then
      // answers with the picture under the same id.
      service.store.together(() => {
        decorations.put(decoration);
        keepPicture(service, decoration.id, "face", bytes);
      });
      return { submission: describeSubmission(service, decoration) };
    },

    "DELETE /v2/decorations/mine/:id": (call) => {
      const { user } = signedInUser(service, call);
      const id = call.param("id");
      const made = decorations.get(id);
      // An unknown id gives undefined here, which is no user's id either, so a missing decoration
      // and somebody else's get the same answer.
      if (made?.userId !== user.id) throw notFound();
      withdraw(service, made);
      return { ok: true };
    },

    "GET /v2/decorations/favorites": (call) => {
      const { user } = signedInUser(service, call);
      return { favorites: favoritesTable(service).get(user.id)?.decorations ?? [], limit: MOST_FAVORITES };
    },
    "PUT /v2/decorations/favorites/:id": (call) =>
      changeFavorites(call, (ids, id) => {
        // The id is taken out before counting, so adding one that is already there moves it to the
        // end and needs no new place. With 100 kept, adding one of them leaves 99 others and
        // passes; a new one meets 100 and is refused.
        const others = ids.filter((other) => other !== id);
        if (others.length < MOST_FAVORITES) return [...others, id];
        throw new ApiFailure(409, "limit_reached", "You can't keep more favourites.");
      }),
    "DELETE /v2/decorations/favorites/:id": (call) =>
      changeFavorites(call, (ids, id) => ids.filter((other) => other !== id)),

    "GET /v2/decorations/:id/image": (call) => {
      const id = call.param("id");
      const drawn = drawnDecoration(id);
      if (drawn) return answerDrawing(drawn.svg);
      const made = decorations.get(id);
      // One's own shows from the first moment on.
      const isShown =
        made &&
        (isReviewed(service, made) || (call.token && signedInUser(service, call).user.id === made.userId));
      // Reviewed pictures are shown to whoever asks, signed in or not. Before that, everyone but
      // the maker gets the same 404 as for an id that doesn't exist.
      if (!isShown) throw notFound();
      return answerPicture(service, id);
    },

    "GET /v2/users/:id/decorations": (call) => {
      const viewer = signedInUser(service, call).user;
      const userId = call.param("id");
      if (sightOf(service, userId, viewer.id).isBlocked) return { decorations: [] };
      const made = decorationsOf.list({ userId }, { before: reviewedUntil(service) });
      return { decorations: made.map((decoration) => describe(service, decoration)) };
    },
  };
}

const imagePath = (id: string) => `/v2/decorations/${id}/image`;
const notFound = () => new ApiFailure(404, "not_found", "That decoration isn't there any more.");

function drawnDecoration(id: string) {
  // The id comes from the address of a call. A plain lookup would also find what every object
  // inherits, so "constructor" would pass for a decoration.
  return Object.hasOwn(DECORATION_ART, id) ? DECORATION_ART[id] : undefined;
}

/** What somebody may wear. */
export function isDecoration(service: Service, id: string): boolean {
  if (isAvatarFrame(id) || drawnDecoration(id)) return true;
  const made = decorationTable(service).decorations.get(id);
  // Makers are no exception: they see the picture of their own during the review, but can't wear
  // it or keep it as a favourite until the minute is over.
  return made !== undefined && isReviewed(service, made);
}

function mostWaiting(service: Service, userId: string): number {
  return isArtist(service, userId) ? MOST_WAITING_OF_ARTISTS : MOST_WAITING;
}

/** Gives whether the picture moves. */
function checkedForm(bytes: Buffer): boolean {
  const form = pictureForm(bytes);
  if (!form) throw new ApiFailure(400, "invalid_picture", "Decorations are PNG, WebP or GIF images.");
  const { width, height, isMoving } = form;
  if (width === height && width >= SIDES.least && width <= SIDES.most) return isMoving;
  const message = `Decorations are square, with ${SIDES.least} to ${SIDES.most} pixels a side.`;
  throw new ApiFailure(400, "invalid_picture", message);
}

function newDecorationId(): string {
  // Each of the 16 places is a number from 0 to 35 written in base 36, so 10 becomes "a" and 35
  // becomes "z". With 36 to the power of 16 possible ids, no check for an id already taken is
  // made.
  return `c_${Array.from({ length: 16 }, () => randomInt(36).toString(36)).join("")}`;
}

function wearersOf(service: Service, id: string) {
  // Goes through the profiles instead of using an index, and describeSubmission does so once for
  // each decoration it describes.
  return profileTable(service).filter(({ style }) => style.decoration === id);
}

function describe(service: Service, { id, userId, name, isMoving }: DecorationRecord) {
  const maker = service.users.get(userId);
  // An account that can't be found leaves this undefined, which is turned into null below, so the
  // field is still there in the JSON.
  const creator = maker && { userId, username: maker.username, displayName: maker.displayName };
  return {
    id,
    name,
    kind: "community",
    animated: isMoving,
    imageUrl: imagePath(id),
    creator: creator ?? null,
  };
}

function describeSubmission(service: Service, decoration: DecorationRecord) {
  const { id, name, isMoving, createdAt } = decoration;
  // The status follows the clock and not isWaiting, so it can already say "approved" before
  // announceReviewed has come round.
  const isApproved = isReviewed(service, decoration);
  return {
    id,
    name,
    status: isApproved ? "approved" : "pending",
    reason: null,
    animated: isMoving,
    imageUrl: imagePath(id),
    wearers: wearersOf(service, id).length,
    createdAt,
    reviewedAt: isApproved ? createdAt : null,
  };
}

/** The maker sees that it was approved, and others see the badge that comes with it. */
export function announceReviewed(service: Service): void {
  const { decorations, decorationsWaiting } = decorationTable(service);
  const reviewed = decorationsWaiting.list({ isWaiting: true }, { before: reviewedUntil(service) });
  for (const { id, userId } of reviewed) {
    // Takes the record off the waiting list, so that the next run doesn't announce it again.
    // Without this each run would repeat every earlier announcement.
    decorations.update(id, { isWaiting: false });
    announcePerson(service, userId);
  }
}

/** Whoever wears it goes back to none, and a maker without any other loses their badge. */
function withdraw(service: Service, { id, userId: makerId }: DecorationRecord): void {
  // Taken before anything changes, since the loop below clears the very field by which wearers are
  // found, and the announcements at the end still need them.
  const wearers = wearersOf(service, id);
  service.store.together(() => {
    // Has to come before the badge check: isArtist counts the reviewed decorations that are left,
    // and this one would otherwise keep its own maker's badge alive.
    decorationTable(service).decorations.remove(id);
    removePicture(service, id);
    for (const { id: userId, style, styleRev } of wearers) {
      // The revision goes up with the style, so a device that still holds the older look is told
      // when it saves, instead of putting the removed decoration back on.
      changeProfile(service, userId, { style: { ...style, decoration: null }, styleRev: styleRev + 1 });
    }
    // Read afresh, because the maker may be among the wearers. If they wore it at revision 4, the
    // loop has written 5, and the badge change must build on that and write 6; the copy in wearers
    // would bring the decoration back.
    const { style, styleRev } = profileOf(service, makerId);
    if (style.shownBadge === "artist" && !isArtist(service, makerId)) {
      changeProfile(service, makerId, { style: { ...style, shownBadge: null }, styleRev: styleRev + 1 });
    }
  });
  // Done after the changes, so that what is announced is the finished state. The set keeps a maker
  // who wore their own from being announced twice.
  for (const userId of new Set([makerId, ...wearers.map((wearer) => wearer.id)])) {
    announcePerson(service, userId);
  }
}

/** For an account that ends. */
export function removeDecorations(service: Service, userId: string): void {
  // The list has no time bound, so decorations still under review go too. Each withdrawal reads
  // the maker's profile and may write to it.
  for (const made of decorationTable(service).decorationsOf.list({ userId })) withdraw(service, made);
  favoritesTable(service).remove(userId);
}
