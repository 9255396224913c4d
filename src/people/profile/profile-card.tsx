/** The card of a person: who they are, what they say of themselves, and what is between them and the user. */
import { useState } from "react";
import type { ProfileRequest } from "../../application/navigation/shell-dialogs";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useCardLook } from "../look/collectible-look";
import { BotDetailsDialog } from "./bot-details-dialog";
import { InviteToCommunityDialog } from "./invite-to-community-dialog";
import { ProfileCardBody } from "./profile-card-body";
import { ProfileCardHead } from "./profile-card-head";
import { ProfileMessageForm } from "./profile-message-form";
import { ProfileRelation, type RelationView } from "./profile-relation";
import { useRelation } from "./use-relation";
import { useShownProfile } from "./use-shown-profile";
import "./profile-card.css";

/**
 * The module is fetched by a dynamic import, so its code stays out of the card's own bundle until
 * the dialog is needed.
 */
const ReportPersonDialog = lazyDialog(() => import("./report-person-dialog"));

interface ProfileCardProps {
  request: ProfileRequest;
  onClose: () => void;
}

export default function ProfileCard({ request, onClose }: ProfileCardProps) {
  // Somebody who isn't in the app state yet counts as no bot and gets the ordinary card. If their
  // record arrives later and says bot, the selector gives it back and the card changes over.
  const bot = useAppState(({ users }) => {
    const user = users[request.userId];
    return user?.bot ? user : null;
  });
  // The ordinary card is a component of its own, so none of its hooks, and none of the loading
  // they start, run for a bot.
  if (bot) return <BotDetailsDialog bot={bot} onClose={onClose} />;
  // What was loaded belongs to the person as they are in one community.
  return <ProfilePopover key={request.orgId ?? "global"} request={request} onClose={onClose} />;
}

function ProfilePopover({ request, onClose }: ProfileCardProps) {
  // Without an orgId the card shows the person outside any community: null makes the profile hook
  // load the global profile alone.
  const { userId, orgId = null, near } = request;
  const isSelf = useEngine().device.userId === userId;
  const { profile, error } = useShownProfile(userId, orgId);
  const relation = useRelation(userId);
  const action = useAction();
  // The two confirm views are questions asked inside the card by ProfileRelation. "invite" and
  // "report" take the place of the whole card instead.
  const [view, setView] = useState<RelationView | "invite" | "report">("main");
  const dialog = useOwnDialog();
  const { className, vars } = useCardLook(profile?.profileStyle);
  // Until the profile has loaded, the title is the name that came with the request, and "Profile"
  // if there was none.
  const name = profile?.displayName ?? request.name ?? "Profile";
  // Needs a loaded profile, because the form reads its id and names. isBlocked is null while
  // unknown, and only a definite true takes the form away.
  const mayWrite = profile && !isSelf && relation.isBlocked !== true;

  // These returns must stay below every hook, since React needs the same hooks in the same order
  // on each render. This component stays mounted meanwhile, so going back from the invitation
  // finds the profile still there.
  if (view === "invite") {
    const person = { userId, name, profile };
    return <InviteToCommunityDialog person={person} onBack={() => setView("main")} onDone={onClose} />;
  }
  if (view === "report") {
    return <ReportPersonDialog person={{ id: userId, name }} onClose={onClose} />;
  }
  // The head and the relation run their steps through this one action. So a step started in either
  // makes both busy, and its error has one place, in the body.
  const act = (step: () => Promise<unknown>) => void action.run(step);
  return (
    <ModalDialog
      title={name}
      onClose={onClose}
      near={near}
      className={className}
      vars={vars}
      header={
        <ProfileCardHead
          name={name}
          profile={profile}
          relation={isSelf ? null : relation}
          orgId={orgId}
          show={dialog.show}
          busy={action.busy}
          act={act}
          onView={setView}
          onClose={onClose}
        />
      }
      footer={mayWrite && <ProfileMessageForm profile={profile} onDone={onClose} />}
    >
      {profile ? (
        <ProfileCardBody profile={profile} orgId={orgId} error={action.error}>
          {!isSelf && (
            <ProfileRelation
              name={name}
              relation={relation}
              view={view}
              busy={action.busy}
              act={act}
              onView={setView}
            />
          )}
        </ProfileCardBody>
      ) : (
        <ProfileOnItsWay error={error} />
      )}
      {dialog.ui}
    </ModalDialog>
  );
}

/**
 * Stands in only while there is no profile: the reason if loading failed, otherwise grey lines.
 */
function ProfileOnItsWay({ error }: { error: string | null }) {
  if (error) return <ErrorBanner text={error} />;
  return (
    <div className="profile-pop-loading" aria-busy>
      <span className="skeleton" />
      <span className="skeleton" />
      <span className="skeleton" />
    </div>
  );
}
