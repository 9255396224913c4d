/** Applying to be known as the one who runs a channel elsewhere. */
import { createHash } from "node:crypto";
import * as v from "valibot";
import { CHANNEL_LINK, CREATOR_LIMITS, CREATOR_PLATFORMS } from "../../contract/accounts/creator-platforms";
import type { UserRecord } from "../accounts/records";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { keepPicture, type PictureType, pictureType } from "../pictures";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { type ChannelApplication, creatorTables, isVerifiedCreator } from "./creator-records";

/**
 * Takes applications from signed-in users who say that a channel is theirs, and supplies the code
 * line, name comparison and description that the staff's routes use as well. A GET hands out the
 * code line, the rules and the user's applications so far. A POST carries the screenshot as its
 * body and the form in the query, and stores both as one pending application. Followers and the
 * code line aren't looked up on submission; that happens when staff list what is waiting. `RULES`
 * goes to the client as it stands, and the size, type and notes limits here are read from it too.
 */
export const RULES = {
  minFollowers: 1000,
  nameMatches: ["username", "displayName"],
  platforms: CREATOR_PLATFORMS,
  notesMax: 500,
  proofMaxBytes: 5 * 1024 * 1024,
  proofTypes: ["image/png", "image/jpeg", "image/webp"] satisfies PictureType[],
} as const;

/**
 * Trims before it measures, so a field of nothing but spaces counts as empty and fails a least
 * length of 1.
 */
const line = (least: number, most: number) =>
  v.pipe(v.string(), v.trim(), v.minLength(least), v.maxLength(most));
/**
 * Everything in a query is text, hence the ticked box arrives as the string "true". Notes may be
 * left out, which gives null, but an empty `notes=` is refused.
 */
const applicationQuery = v.object({
  platform: v.picklist(CREATOR_PLATFORMS),
  channelName: line(2, CREATOR_LIMITS.channelName),
  link: v.pipe(line(1, CREATOR_LIMITS.link), v.regex(CHANNEL_LINK), v.url()),
  notes: v.optional(v.nullable(line(1, RULES.notesMax)), null),
  bioLineConfirmed: v.literal("true"),
});

export function verificationRoutes(service: Service): Routes {
  const { channels, channelsOf } = creatorTables(service);
  return {
    "GET /v2/creators/verification": (call) => {
      const { user } = signedInUser(service, call);
      const applications = channelsOf.list({ userId: user.id }, { descending: true });
      return {
        codeLine: codeLineOf(user),
        rules: RULES,
        verified: isVerifiedCreator(service, user.id),
        applications: applications.map(describeChannel),
      };
    },

    "POST /v2/creators/verification": async (call) => {
      // The upload is awaited before the session and the pending application are looked up.
      // Nothing awaits after it, so two submissions arriving together can't both find that none is
      // waiting.
      const proof = await call.bytes(RULES.proofMaxBytes);
      const { user } = signedInUser(service, call);
      const asked = v.safeParse(applicationQuery, Object.fromEntries(call.url.searchParams));
      if (!asked.success) {
        throw new ApiFailure(400, "invalid_request", "Fill in the whole form, and tick the box.");
      }
      // The tick is only needed to get past the form, so it's taken out here and never reaches the
      // stored record.
      const { bioLineConfirmed: _, ...channel } = asked.output;
      const waiting = channelsOf.list({ userId: user.id }).find(({ status }) => status === "pending");
      // The answer to the first attempt may have been lost.
      if (waiting?.link === channel.link) return { application: describeChannel(waiting) };
      // Has to come after the comparison of links: a pending application makes this throw, and a
      // repeated attempt would then get a 409 instead of the application it had already made.
      checkMayApply(service, user, waiting);
      checkProof(proof);
      if (!isNamedLike(user, channel.channelName)) {
        const message = "The channel's name has to match your username or display name.";
        throw new ApiFailure(403, "name_mismatch", message);
      }
      const id = newId("chn");
      // The picture is kept under the application's own id, which is how the staff's routes find
      // it and remove it. Both writes are grouped so that no application is stored without its
      // proof.
      const application = service.store.together(() => {
        keepPicture(service, id, "proof", proof);
        return channels.put({ ...channel, ...newApplication(service, user.id), id });
      });
      return { application: describeChannel(application) };
    },
  };
}

/**
 * The starting state of an application. `as const` keeps "pending" a literal type, where a plain
 * object would widen it to string.
 */
export function newApplication(service: Service, userId: string) {
  const undecided = { status: "pending", reason: null, reviewedAt: null } as const;
  return { userId, ...undecided, createdAt: service.now() };
}

/** The same each time, and nobody else's: only who runs the channel can write it there. */
export function codeLineOf({ id }: UserRecord): string {
  // Twelve hex digits in groups of four: a digest beginning 3fa91c0e77b2 would give
  // 3FA9-1C0E-77B2. Only the id goes in, so a new username changes nothing. Any change to this
  // text or format would stop matching the lines that people already have in their bios.
  const code = createHash("sha256").update(`creator ${id}`).digest("hex").slice(0, 12).toUpperCase();
  return `Vantro creator ${code.match(/.{4}/g)?.join("-")}`;
}

/**
 * A rejected application stands in nobody's way: only a pending one or an existing verification
 * does.
 */
function checkMayApply(service: Service, user: UserRecord, waiting: ChannelApplication | undefined): void {
  if (waiting) {
    const message = "Your application is waiting for review. You can apply again only after it's decided.";
    throw new ApiFailure(409, "application_pending", message);
  }
  if (isVerifiedCreator(service, user.id)) {
    throw new ApiFailure(409, "already_verified", "You're a verified creator already.");
  }
}

function checkProof(proof: Buffer): void {
  // The type is read from the bytes themselves, not from anything the client says about them.
  const type = pictureType(proof);
  if (RULES.proofTypes.some((accepted) => accepted === type)) return;
  throw new ApiFailure(400, "invalid_picture", "The screenshot must be a PNG, JPEG or WebP image.");
}

export function isNamedLike({ username, displayName }: UserRecord, channelName: string): boolean {
  return [username, displayName].some((name) => bare(name) === bare(channelName));
}

/**
 * "Seed.Garden_TV" and "seed garden tv" both become "seedgardentv". Hyphens and other signs stay
 * and still make a difference.
 */
function bare(name: string): string {
  return name.toLowerCase().replace(/[\s._]/g, "");
}

/**
 * Names each field it passes on, so something added to the record stays unseen by clients until
 * it's added here. The user's id is left out.
 */
export function describeChannel(application: ChannelApplication) {
  const { id, platform, channelName, link, notes, status, reason, createdAt, reviewedAt } = application;
  return { id, platform, channelName, link, notes, status, reason, createdAt, reviewedAt };
}
