/** How much communities use, and how much they may. */
import * as v from "valibot";
import { integer, orNull, record, shownName } from "../../../contract/reading/record";
import { ApiError, type ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

const count = v.pipe(integer, v.minValue(0));
const noneUnlessSaid = v.optional(count, 0);

const UsageMetric = record({
  metric: v.string(),
  label: shownName,
  /** A "counter" grows with each day's own; of others only today's figure is known. */
  kind: v.string(),
  total: v.number(),
  daily: v.optional(v.array(record({ value: v.number() })), []),
});

const MeteredUsage = record({ days: count, metrics: v.array(UsageMetric) });
export type MeteredUsage = v.InferOutput<typeof MeteredUsage>;

export const CommunityUsage = record({
  members: record({ total: count, owners: count, admins: count, members: count, guests: count }),
  structure: record({
    branches: noneUnlessSaid,
    departments: noneUnlessSaid,
    teams: noneUnlessSaid,
    /** Communities have them; workspaces have branches and teams. */
    categories: v.optional(count),
    channels: count,
    archivedChannels: count,
  }),
  files: record({ count, bytes: count }),
  invitations: record({ active: count }),
  roles: record({ custom: count }),
  apps: v.optional(
    record({ installed: count, connectedAccounts: noneUnlessSaid, notifications: noneUnlessSaid }),
  ),
  metered: v.optional(MeteredUsage),
});
export type CommunityUsage = v.InferOutput<typeof CommunityUsage>;

export const LimitEntry = record({
  key: v.string(),
  label: shownName,
  limit: orNull(v.number()),
  used: v.number(),
  /** There is room for more. */
  available: v.boolean(),
  /** Who has set the limit: it holds for all of the service, or for this community. */
  source: v.optional(v.picklist(["server", "workspace"]), "server"),
});
export type LimitEntry = v.InferOutput<typeof LimitEntry>;

const LimitsAnswer = record({ capabilities: v.optional(v.array(LimitEntry), []) });

export function fetchCommunityUsage({ api }: ApiOwner, orgId: string): Promise<CommunityUsage> {
  return api.json("GET", path`/v1/orgs/${orgId}/usage`, CommunityUsage);
}

export async function fetchCommunityLimits({ api }: ApiOwner, orgId: string): Promise<LimitEntry[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/plan`, LimitsAnswer)).capabilities;
}

const OwnLimits = v.array(record({ key: v.string(), limit: v.number() }));

const PlatformUsage = record({
  days: count,
  workspaces: v.array(
    record({
      id: v.string(),
      name: shownName,
      createdAt: v.number(),
      /** By the names of what is counted. */
      usage: v.record(v.string(), v.number()),
      limits: OwnLimits,
    }),
  ),
});
export type PlatformUsage = v.InferOutput<typeof PlatformUsage>;

const NOT_MEASURED =
  "This server doesn't measure workspace usage yet: it needs a Vantro API with usage metering.";

/** Of all communities, for whoever runs the service. */
export async function fetchPlatformUsage({ api }: ApiOwner, days: number): Promise<PlatformUsage> {
  try {
    return await api.json("GET", path`/v1/admin/usage?days=${String(days)}`, PlatformUsage, {
      isLarge: true,
    });
  } catch (error) {
    if (!(error instanceof ApiError) || error.status !== 404) throw error;
    throw new ApiError(404, "not_supported", NOT_MEASURED);
  }
}

const SavedLimits = record({ limits: OwnLimits });

/** Only what changes; null gives a limit up. */
export async function savePlatformLimits(
  { api }: ApiOwner,
  orgId: string,
  limits: Readonly<Record<string, number | null>>,
): Promise<PlatformUsage["workspaces"][number]["limits"]> {
  const place = path`/v1/admin/orgs/${orgId}/limits`;
  return (await api.json("PUT", place, SavedLimits, { body: { limits } })).limits;
}
