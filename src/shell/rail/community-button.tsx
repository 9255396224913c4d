import { MonitorUp, Phone } from "lucide-react";
import { type CSSProperties, memo } from "react";
import { navigateTo } from "../../application/navigation/routes";
import { useCommunityThemes } from "../../application/preferences/community-themes";
import { updatePreferences } from "../../application/preferences/prefs";
import { shallowEqual, useAppState } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { contextMenuHandlers } from "../../application/ui/menus/menu";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { computeAccentStyle } from "../../community/look/accent";
import { useText } from "../../i18n/text";
import { communityNews, communityVoice } from "../lists/shown-conversations";
import { useCommunityMenu } from "../menus/community-menu";

interface CommunityButtonProps {
  orgId: string;
  isCurrent: boolean;
  /** Another community dropped on it makes a folder of both. */
  takesOthers?: boolean;
  /** The open folder that it stands in. */
  folderId?: string;
}

/** Drawn for itself: there may be hundreds beside it. */
export const CommunityButton = memo(function CommunityButton({
  orgId,
  isCurrent,
  takesOthers,
  folderId,
}: CommunityButtonProps) {
  const text = useText();
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  const { unread, mentions } = useAppState((state) => communityNews(state, orgId), shallowEqual);
  const { live, sharing } = useAppState((state) => communityVoice(state, orgId), shallowEqual);
  const themes = useCommunityThemes();
  const menu = useCommunityMenu(org ?? null);
  if (!org) return null;
  const liveText = sharing ? "Someone is live" : "A call is on";
  const label = [
    org.name,
    live && (sharing ? "someone is live" : "a call is on"),
    mentions === 1 && text("rail_mention_one"),
    mentions > 1 && text("rail_mentions", { n: mentions }),
    unread > 0 && text("nav_unread", { n: unread }),
  ];
  const accent = themes.on ? computeAccentStyle(org.accent) : {};
  const open = () => {
    updatePreferences({ orgId });
    navigateTo({ section: "home" });
  };
  return (
    <>
      <button
        type="button"
        className={Object.keys(accent).length > 0 ? "rail-item c-accent" : "rail-item"}
        style={accent as CSSProperties}
        title={org.name}
        aria-label={label.filter(Boolean).join(", ")}
        aria-current={isCurrent ? "page" : undefined}
        data-drag={orgId}
        data-drag-kind="org"
        data-drag-group={folderId}
        data-drag-into={takesOthers && !folderId ? "true" : undefined}
        onClick={open}
        {...contextMenuHandlers(menu.openAt)}
      >
        <CommunityAvatar orgId={orgId} name={org.name} photoRev={org.photoRev} size={folderId ? 40 : 44} />
        {live && (
          <span className="rail-live" title={liveText}>
            {sharing ? <MonitorUp size={11} aria-hidden /> : <Phone size={11} aria-hidden />}
          </span>
        )}
        {!isCurrent && <NewsMark unread={unread} mentions={mentions} />}
      </button>
      {menu.ui}
    </>
  );
});

function NewsMark({ unread, mentions }: { unread: number; mentions: number }) {
  if (mentions > 0) return <CountMark count={mentions} kind="mention" over />;
  if (unread === 1) return <span className="mark over dot" />;
  return <CountMark count={unread} over />;
}
