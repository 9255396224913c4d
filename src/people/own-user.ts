/** The user's own record, with what only they see of it, and the requests that change it. */
import * as v from "valibot";
import { UserProfile } from "../../contract/people/people-records";
import { orNull, record } from "../../contract/reading/record";
import { changeOwnUser, fetchOwnRecord, refreshOwnUser } from "../application/engine/connection/own-user";
import type { Engine } from "../application/engine/engine";
import { cleanBody } from "../media/metadata/clean-body";
import { PrivacySettings } from "./privacy";

export const OwnUser = record({
  ...UserProfile.entries,
  /** YYYY-MM-DD, or --MM-DD without the year. */
  birthday: orNull(v.string()),
  phone: orNull(v.string()),
  privacy: v.optional(v.partial(PrivacySettings)),
  /** Of the profile and of the look. A change says which one it started from. */
  profileRevision: v.optional(v.string()),
  styleRevision: v.optional(v.string()),
});
export type OwnUser = v.InferOutput<typeof OwnUser>;

const OwnUserAnswer = record({ user: OwnUser });

export async function fetchOwnUser(engine: Engine): Promise<OwnUser> {
  return v.parse(OwnUser, await fetchOwnRecord(engine));
}

export async function updateOwnUser(engine: Engine, changes: object): Promise<OwnUser> {
  return changeOwnUser(engine, async () => {
    return (await engine.api.json("PATCH", "/v1/users/me", OwnUserAnswer, { body: changes })).user;
  });
}

const PICTURES = {
  photo: "/v1/users/me/photo",
  /** Takes a GIF, WebP or video as it is; the service makes the moving avatar. */
  avatarMedia: "/v1/users/me/avatar-media",
  banner: "/v1/users/me/profile-banner",
} as const;
export type OwnPicture = keyof typeof PICTURES;

export async function uploadOwnPicture(engine: Engine, kind: OwnPicture, bytes: Uint8Array): Promise<void> {
  await engine.api.call("PUT", PICTURES[kind], await cleanBody(bytes));
  await refreshOwnUser(engine);
}

export async function removeOwnPicture(engine: Engine, kind: OwnPicture): Promise<void> {
  await engine.api.call("DELETE", PICTURES[kind]);
  await refreshOwnUser(engine);
}
