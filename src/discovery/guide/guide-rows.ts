/** A guide while it is being written. */
import type { CommunityGuide } from "../../application/records/conversations";

type GuideItem = CommunityGuide["tasks"][number] | CommunityGuide["resources"][number];

/** With whatever else the guide holds of it. What was never saved has no id. */
export type GuideRow = Omit<GuideItem, "id"> & { id?: string };

export interface GuideDraft {
  welcome: string;
  tasks: readonly GuideRow[];
  resources: readonly GuideRow[];
}

export function guideDraft(guide: CommunityGuide | null): GuideDraft {
  return { welcome: guide?.welcome ?? "", tasks: guide?.tasks ?? [], resources: guide?.resources ?? [] };
}

/** Leaves out rows without a title or a channel, and keeps what this page doesn't know of the guide. */
export function writtenGuide(
  guide: CommunityGuide | null,
  { welcome, tasks, resources }: GuideDraft,
): CommunityGuide {
  const written = (rows: readonly GuideRow[]) =>
    rows
      .map((row) => ({ ...row, title: row.title.trim() }))
      .filter(({ title, channelId }) => title !== "" && channelId !== null);
  return {
    ...guide,
    welcome: welcome.trim() || null,
    tasks: written(tasks),
    resources: written(resources),
  };
}
