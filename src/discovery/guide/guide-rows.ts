/** A guide while it is being written. */
import type { CommunityGuide } from "../../../contract/communities/community-records";
import { isVisibleText } from "../../../contract/text/visible-text";
import { keepUnfinished, type RowState } from "../../application/ui/settings/unfinished-rows";

type GuideItem = CommunityGuide["tasks"][number] | CommunityGuide["resources"][number];

/** With whatever else the guide holds of it. What was never saved has no id. */
export type GuideRow = Omit<GuideItem, "id"> & { id?: string };

interface GuideDraft {
  welcome: string;
  tasks: readonly GuideRow[];
  resources: readonly GuideRow[];
}

export function guideDraft(guide: CommunityGuide | null): GuideDraft {
  return { welcome: guide?.welcome ?? "", tasks: guide?.tasks ?? [], resources: guide?.resources ?? [] };
}

function guideRowState({ title, channelId }: GuideRow): RowState {
  const isNamed = isVisibleText(title);
  if (isNamed && channelId !== null) return "whole";
  return isNamed || channelId !== null ? "unfinished" : "blank";
}

export function unfinishedGuide(typed: GuideDraft, saved: GuideDraft): Partial<GuideDraft> {
  return {
    tasks: keepUnfinished(typed.tasks, saved.tasks, guideRowState),
    resources: keepUnfinished(typed.resources, saved.resources, guideRowState),
  };
}

/** Leaves out rows without a title or a channel, and keeps what this page doesn't know of the guide. */
export function writtenGuide(
  guide: CommunityGuide | null,
  { welcome, tasks, resources }: GuideDraft,
): CommunityGuide {
  const written = (rows: readonly GuideRow[]) =>
    rows.filter((row) => guideRowState(row) === "whole").map((row) => ({ ...row, title: row.title.trim() }));
  return {
    ...guide,
    welcome: welcome.trim() || null,
    tasks: written(tasks),
    resources: written(resources),
  };
}
