/** What stands where a conversation will be. */
import { Compass, Hash, LogIn, type LucideIcon, PenSquare, Plus } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { navigateTo } from "../../application/navigation/routes";
import { hasScreen } from "../../application/navigation/screens";
import { type ShellDialog, useShellDialogs } from "../../application/navigation/shell-dialogs";
import { useAppState } from "../../application/state/engine-context";
import { lazyPiece } from "../../application/ui/lazy-piece";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { useText } from "../../i18n/text";
import "./community-welcome.css";

const GuideHomeCard = lazyPiece(async () => ({
  default: (await import("../../discovery/guide/guide-home-card")).GuideHomeCard,
}));

export function CommunityWelcome({ community }: { community: Org | null }) {
  const text = useText();
  const synced = useAppState((state) => state.synced);
  const place = community
    ? "Choose a channel from the sidebar to start talking."
    : "Your people and communities, all in one place.";
  return (
    <main
      className="community-welcome"
      aria-busy={!synced}
      aria-label={community ? `${community.name} channels` : "Welcome to Vantro"}
    >
      <MascotArt pose="hello" size={160} />
      <h1 dir="auto">{community?.name ?? "Welcome to Vantro"}</h1>
      <p className="muted">{synced ? place : "Opening your conversations…"}</p>
      {community && <GuideHomeCard orgId={community.id} />}
      {synced && (
        <div className="community-welcome-ways">
          {community ? (
            <DialogButton dialog={{ kind: "channels" }} Icon={Hash} label="Browse channels" />
          ) : (
            <DialogButton dialog={{ kind: "new" }} Icon={PenSquare} label={text("side_new_message")} />
          )}
          {hasScreen("discover") && (
            <button
              type="button"
              className="button secondary"
              onClick={() => navigateTo({ section: "discover" })}
            >
              <Compass size={18} aria-hidden />
              {text("home_discover")}
            </button>
          )}
          <DialogButton
            dialog={{ kind: "createWorkspace" }}
            Icon={Plus}
            label={text("rail_create")}
            secondary
          />
          {!community && (
            <DialogButton
              dialog={{ kind: "joinWorkspace" }}
              Icon={LogIn}
              label={text("home_join_code")}
              secondary
            />
          )}
        </div>
      )}
    </main>
  );
}

interface DialogButtonProps {
  dialog: ShellDialog;
  Icon: LucideIcon;
  label: string;
  secondary?: boolean;
}

function DialogButton({ dialog, Icon, label, secondary }: DialogButtonProps) {
  const dialogs = useShellDialogs();
  return (
    <button
      type="button"
      className={secondary ? "button secondary" : "button"}
      onClick={() => dialogs.open(dialog)}
    >
      <Icon size={18} aria-hidden />
      {label}
    </button>
  );
}
