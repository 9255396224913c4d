/**
 * What a community's guide looks like on this device: which tasks are done, and whether it is put away. The store keeps
 * both for as long as the page is open.
 */
import type { CommunityGuide } from "../../../contract/communities/community-records";
import type { LocalStore } from "../../application/storage/local-store";

const DONE_KEY = "guide.done";
const HIDDEN_KEY = "guide.hidden";
export const GUIDE_CHANGED = "vantro:guide-changed";

/** By community, the tasks whose channel the user has opened. */
type GuideTicks = ReadonlyMap<string, readonly string[]>;

export async function readGuideTicks(store: LocalStore): Promise<GuideTicks> {
  return ((await store.getValue(DONE_KEY)) as GuideTicks | undefined) ?? new Map();
}

/** By community, the guide that was put away. */
export async function readHiddenGuides(store: LocalStore): Promise<ReadonlyMap<string, string>> {
  return ((await store.getValue(HIDDEN_KEY)) as ReadonlyMap<string, string> | undefined) ?? new Map();
}

/** The same map when nothing is new. */
export function addGuideTicks(
  ticks: GuideTicks,
  orgId: string,
  { tasks }: Pick<CommunityGuide, "tasks">,
  channelId: string,
): GuideTicks {
  const done = ticks.get(orgId) ?? [];
  const opened = tasks.flatMap((task) => (task.id && task.channelId === channelId ? [task.id] : []));
  const all = [...new Set([...done, ...opened])];
  return all.length === done.length ? ticks : new Map(ticks).set(orgId, all);
}

/** Tells whether a task was done by it. */
export async function markGuideTasksDone(
  store: LocalStore,
  orgId: string,
  guide: CommunityGuide,
  channelId: string,
): Promise<boolean> {
  const ticks = await readGuideTicks(store);
  const next = addGuideTicks(ticks, orgId, guide, channelId);
  if (next === ticks) return false;
  await store.setValue(DONE_KEY, next);
  return true;
}

/** How many are done, and how many there are. */
export function guideProgress({ tasks }: Pick<CommunityGuide, "tasks">, done: readonly string[]) {
  return [tasks.filter(({ id }) => id && done.includes(id)).length, tasks.length] as const;
}

/** Changes with what members see of a guide. */
export function guideSignature({ welcome, tasks, resources }: CommunityGuide): string {
  const seen = (rows: readonly { title: string; channelId: string | null }[]) =>
    rows.map(({ title, channelId }) => [title, channelId]);
  return JSON.stringify([welcome, seen(tasks), seen(resources)]);
}

/** Until it changes. */
export async function hideGuide(store: LocalStore, orgId: string, guide: CommunityGuide): Promise<void> {
  const hidden = await readHiddenGuides(store);
  await store.setValue(HIDDEN_KEY, new Map(hidden).set(orgId, guideSignature(guide)));
}
