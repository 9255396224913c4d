/*
 * Builds the entries that copy a channel's or community's name and, in builder mode, its id. The
 * caller says which of the two kinds it is, and that picks the wording of both label and notice.
 */
import { Copy } from "lucide-react";
import { usePreferences } from "../../application/preferences/prefs";
import { useEngine } from "../../application/state/engine-context";
import { copyAndTell } from "../../application/ui/clipboard";
import type { MenuGroup } from "../../application/ui/menus/menu";

/**
 * The keys are also the allowed values of the hook's first parameter, so a new kind is added by
 * adding its texts here.
 */
const TEXTS = {
  channel: { name: "Copy name", subject: "Channel" },
  community: { name: "Copy community name", subject: "Community" },
} as const;

/** The name, and for those who build on the service the id. */
export function useCopyEntries(
  what: keyof typeof TEXTS,
  { id, name }: { id: string; name: string },
): MenuGroup {
  const engine = useEngine();
  const { builderMode } = usePreferences();
  const texts = TEXTS[what];
  return [
    {
      label: texts.name,
      icon: Copy,
      onSelect: () => void copyAndTell(engine, name, `${texts.subject} name copied.`),
    },
    builderMode && {
      label: `Copy ${what} ID`,
      icon: Copy,
      // The label uses the key and the notice the subject: "Copy channel ID" is answered by
      // "Channel ID copied."
      onSelect: () => void copyAndTell(engine, id, `${texts.subject} ID copied.`),
    },
  ];
}
