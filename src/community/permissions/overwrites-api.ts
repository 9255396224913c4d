/** What a category or a channel allows and denies beyond the roles of the community. */
import * as v from "valibot";
import {
  integer,
  lenientAbsent,
  orNull,
  record,
  shownName,
  shownWords,
} from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import type { Engine } from "../../application/engine/engine";
import { reloadCommunityChannels } from "../channels/channel-lists";

export interface OverwriteTarget {
  type: "category" | "channel";
  id: string;
}

const keys = v.optional(v.array(v.string()), []);

export const PermissionOverwrite = record({
  /** "everyone", a role's id, or "user:" and a member's id. */
  subject: v.string(),
  kind: v.picklist(["everyone", "role", "member"]),
  label: shownName,
  color: orNull(v.string()),
  allow: keys,
  deny: keys,
});
export type PermissionOverwrite = v.InferOutput<typeof PermissionOverwrite>;

export const OverwritesAnswer = record({
  overwrites: v.array(PermissionOverwrite),
  capabilities: v.array(record({ key: v.string(), label: shownName, description: orNull(shownWords) })),
  roles: v.array(record({ id: v.string(), name: shownName, color: orNull(v.string()) })),
  /** Sent back with a change: the service refuses one that began before somebody else's. */
  rev: lenientAbsent(v.string()),
  canManage: v.optional(v.boolean(), false),
  /** How many people lost access through the last change. */
  removed: v.optional(integer, 0),
});
export type OverwritesAnswer = v.InferOutput<typeof OverwritesAnswer>;

function placeOf({ type, id }: OverwriteTarget): string {
  return type === "category" ? path`/v1/categories/${id}` : path`/v1/conversations/${id}`;
}

export function fetchOverwrites({ api }: ApiOwner, target: OverwriteTarget): Promise<OverwritesAnswer> {
  return api.json("GET", `${placeOf(target)}/overwrites`, OverwritesAnswer);
}

export interface Override {
  subject: string;
  allow: readonly string[];
  deny: readonly string[];
}

export async function saveOverwrite(
  engine: Engine,
  orgId: string,
  target: OverwriteTarget,
  { subject, allow, deny }: Override,
  baseRev?: string,
): Promise<OverwritesAnswer> {
  const body = { subject, allow, deny, baseRev };
  const saved = await engine.api.json("PUT", `${placeOf(target)}/overwrites`, OverwritesAnswer, { body });
  await reloadCommunityChannels(engine, orgId);
  return saved;
}

export const PermissionPreview = record({
  /** The name of the base role. */
  base: v.string(),
  subject: v.string(),
  /** From the community inwards, with what is allowed after each step. */
  steps: v.array(record({ label: shownName, effective: v.array(v.string()) })),
  capabilities: v.array(record({ key: v.string(), label: shownName, allowed: v.boolean() })),
});
export type PermissionPreview = v.InferOutput<typeof PermissionPreview>;

/** For a member, for somebody with one role, or for the user. */
export function fetchPermissionPreview(
  { api }: ApiOwner,
  target: OverwriteTarget,
  as: { roleId?: string; userId?: string },
): Promise<PermissionPreview> {
  const { roleId, userId } = as;
  return api.json(
    "GET",
    withQuery(`${placeOf(target)}/permission-preview`, { roleId, userId }),
    PermissionPreview,
  );
}
