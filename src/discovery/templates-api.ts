/** Plans for new communities: the service's own, and those that communities share of themselves. */
import * as v from "valibot";
import { integer, orNull, record, shownName, shownWords } from "../../contract/reading/record";
import type { ApiOwner } from "../application/api/api";
import { path } from "../application/api/path";

/**
 * Bare entries and not a schema, so that `CommunityTemplate` can spread them and add a topic. What
 * the service leaves out is read as a public text channel without voice. `kind` may be any string,
 * but a `format` other than these two is refused.
 */
const channel = {
  name: shownName,
  voice: v.optional(v.boolean(), false),
  format: v.optional(v.picklist(["text", "forum"]), "text"),
  kind: v.optional(v.string(), "PUBLIC"),
};

export const StarterTemplate = record({
  id: v.string(),
  categories: v.array(record({ name: shownName, channels: v.array(record(channel)) })),
});
/**
 * Inferred from the schema of the same name, so a change to the schema changes the type with it.
 */
export type StarterTemplate = v.InferOutput<typeof StarterTemplate>;

const StartersAnswer = record({ templates: v.array(StarterTemplate) });

export async function fetchCommunityTemplates({ api }: ApiOwner): Promise<StarterTemplate[]> {
  return (await api.json("GET", "/v1/community-templates", StartersAnswer)).templates;
}

const count = v.optional(integer, 0);
/**
 * The inner defaults fill single gaps and the outer one a missing object: `{ channels: 4 }` is
 * read with 0 categories and 0 roles, and no object at all as three zeros.
 */
const counts = v.optional(record({ categories: count, channels: count, roles: count }), {
  categories: 0,
  channels: 0,
  roles: 0,
});

/**
 * Looser than a starter template: a category's name may be null here, and missing `roles` become
 * an empty list, so readers need no check for undefined.
 */
export const CommunityTemplate = record({
  code: v.string(),
  name: shownName,
  /** The community that shares it. */
  source: orNull(record({ id: v.string(), name: shownName, photoRev: orNull(v.number()) })),
  uses: count,
  counts,
  updatedAt: v.number(),
  categories: v.array(
    record({
      name: orNull(v.string()),
      channels: v.array(record({ ...channel, topic: orNull(shownWords) })),
    }),
  ),
  roles: v.optional(v.array(record({ name: shownName, color: orNull(v.string()) })), []),
});
export type CommunityTemplate = v.InferOutput<typeof CommunityTemplate>;

const TemplateAnswer = record({ template: CommunityTemplate });

export async function fetchTemplate({ api }: ApiOwner, code: string): Promise<CommunityTemplate> {
  return (await api.json("GET", path`/v1/templates/${code}`, TemplateAnswer)).template;
}

export const OwnTemplate = record({
  code: v.string(),
  name: shownName,
  uses: count,
  counts,
  /** The community has changed since it was copied. */
  outOfDate: v.optional(v.boolean(), false),
  createdAt: v.number(),
  updatedAt: v.number(),
});
export type OwnTemplate = v.InferOutput<typeof OwnTemplate>;

const OwnAnswer = record({ template: OwnTemplate });

/**
 * Null is a regular answer and means that the community shares no template. That is why this call
 * has a schema of its own; `OwnAnswer`, used for creating and syncing, insists on a template.
 */
export async function fetchOwnTemplate({ api }: ApiOwner, orgId: string): Promise<OwnTemplate | null> {
  const answer = record({ template: orNull(OwnTemplate) });
  return (await api.json("GET", path`/v1/orgs/${orgId}/templates`, answer)).template;
}

export async function createOwnTemplate(
  { api }: ApiOwner,
  orgId: string,
  name: string,
): Promise<OwnTemplate> {
  // A blank name is left out of the body instead of being sent as an empty string, and ` Club ` is
  // sent as `Club`.
  const body = name.trim() ? { name: name.trim() } : {};
  return (await api.json("POST", path`/v1/orgs/${orgId}/templates`, OwnAnswer, { body })).template;
}

export async function syncOwnTemplate({ api }: ApiOwner, orgId: string): Promise<OwnTemplate> {
  return (await api.json("POST", path`/v1/orgs/${orgId}/templates/sync`, OwnAnswer)).template;
}

/**
 * Resolves to what the service says about the deletion. False is a normal result and isn't thrown,
 * so callers have to look at it.
 */
export async function deleteOwnTemplate({ api }: ApiOwner, orgId: string): Promise<boolean> {
  const answer = record({ deleted: v.boolean() });
  return (await api.json("DELETE", path`/v1/orgs/${orgId}/templates`, answer)).deleted;
}
