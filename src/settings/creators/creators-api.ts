/** What creators tell the service of their channels, and what it answers. */
import * as v from "valibot";
import { CREATOR_PLATFORMS, type CreatorPlatform } from "../../../contract/accounts/creator-platforms";
import { enumOrUnknown, integer, orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { cleanBody } from "../../media/metadata/clean-body";

/**
 * A platform that isn't in the list is read as "unknown" instead of failing the whole answer, so a
 * service may add platforms before the app knows them.
 */
const platform = enumOrUnknown(CREATOR_PLATFORMS);
/**
 * Shared by two answers: spread into a verification's application, and used alone for the
 * program's, which has neither id nor channel.
 */
const review = {
  status: enumOrUnknown(["pending", "approved", "rejected"]),
  /** Why it was turned down. */
  reason: orNull(v.string()),
  createdAt: v.number(),
};

const CreatorApplication = record({
  id: v.string(),
  platform,
  channelName: v.string(),
  ...review,
});
/**
 * The type has the schema's name, which works because TypeScript keeps types and values apart. It
 * is derived from the schema, so a changed field changes both.
 */
export type CreatorApplication = v.InferOutput<typeof CreatorApplication>;

const CreatorVerification = record({
  /** What the user writes into the channel's bio; null before they have a username. */
  codeLine: orNull(v.string()),
  rules: record({
    minFollowers: integer,
    nameMatches: v.array(v.string()),
    /** Those that this version doesn't know are left out. */
    platforms: v.pipe(
      v.array(platform),
      v.transform((known) => known.filter((one) => one !== "unknown")),
    ),
    notesMax: integer,
    proofMaxBytes: integer,
    proofTypes: v.array(v.string()),
  }),
  verified: v.boolean(),
  applications: v.array(CreatorApplication),
});
export type CreatorVerification = v.InferOutput<typeof CreatorVerification>;

const CreatorPost = record({
  id: v.string(),
  url: v.string(),
  platform,
  views: orNull(v.number()),
  counted: v.boolean(),
  rewardNote: orNull(v.string()),
  createdAt: v.number(),
});
export type CreatorPost = v.InferOutput<typeof CreatorPost>;

/**
 * The application is null as long as there is none; posts are read with the same schema wherever
 * they occur.
 */
const CreatorProgram = record({
  steps: record({ verified: v.boolean(), applied: v.boolean(), approved: v.boolean() }),
  application: orNull(record(review)),
  posts: v.array(CreatorPost),
});
export type CreatorProgram = v.InferOutput<typeof CreatorProgram>;

export function fetchCreatorVerification({ api }: ApiOwner): Promise<CreatorVerification> {
  return api.json("GET", "/v2/creators/verification", CreatorVerification);
}

/**
 * Holds the fields as they were typed, blanks included; trimming is left to the query.
 */
export interface CreatorApplicationFields {
  platform: CreatorPlatform;
  channelName: string;
  link: string;
  notes: string;
  bioLineConfirmed: boolean;
}

/**
 * Optional parts are left out when they say nothing: blank notes and an unticked box add no
 * parameter.
 */
export function creatorApplicationQuery(fields: CreatorApplicationFields): string {
  const { platform, channelName, link, notes, bioLineConfirmed } = fields;
  const query = new URLSearchParams({ platform, channelName: channelName.trim(), link: link.trim() });
  if (notes.trim()) query.set("notes", notes.trim());
  if (bioLineConfirmed) query.set("bioLineConfirmed", "true");
  return query.toString();
}

/**
 * The fields travel in the query because the body is taken up by the screenshot. Expects fields
 * that have passed validateCreatorApplication, as it checks nothing itself.
 */
export async function applyForCreatorVerification(
  { api }: ApiOwner,
  fields: CreatorApplicationFields,
  screenshot: Uint8Array,
): Promise<void> {
  // The arguments are evaluated before the call, so if cleanBody fails, no request is made.
  await api.call(
    "POST",
    `/v2/creators/verification?${creatorApplicationQuery(fields)}`,
    await cleanBody(screenshot),
  );
}

export function fetchCreatorProgram({ api }: ApiOwner): Promise<CreatorProgram> {
  return api.json("GET", "/v2/creators/program", CreatorProgram);
}

/**
 * Sends no body and returns nothing from the answer; whoever wants the new steps has to fetch the
 * program again.
 */
export async function applyToCreatorProgram({ api }: ApiOwner): Promise<void> {
  await api.call("POST", "/v2/creators/program/apply");
}

/**
 * Passes the post on as it is, so trimming the link and checking the views are up to the caller.
 * An absent views means that no count was given, which differs from 0.
 */
export async function sendCreatorPost(
  { api }: ApiOwner,
  post: { url: string; platform: CreatorPlatform; views?: number },
): Promise<void> {
  await api.call("POST", "/v2/creators/posts", { body: post });
}
