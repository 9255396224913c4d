/** Turns an invitation into membership: first the code, then whom one is about to join. */
import { useEffect, useEffectEvent, useState } from "react";
import { findInviteCode, inviteCodeOfLinkEnd } from "../application/navigation/links";
import { describeWith } from "../application/readable-error";
import { useEngine, useServerFeature } from "../application/state/engine-context";
import { useAction } from "../application/ui/data/action";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { FormDialog } from "../application/ui/dialogs/form-dialog";
import { ErrorBanner, TextField } from "../application/ui/forms/forms";
import { CommunityAvatar } from "../application/ui/pictures/user-photos";
import { acceptInvite, type InvitePreview, previewInvite } from "../community/invitations/invitations-api";
import { computeAccentStyle } from "../community/look/accent";
import { openCommunity } from "../community/open-community";
import { getRoleLabel } from "../community/roles/base-roles";
import { MemberCount } from "../i18n/member-count";
import { AccentBanner } from "./accent-banner";
import { checkInviteCode } from "./invite-code";
import "./join-community-dialog.css";

const describeCheck = describeWith("Couldn't check that code.");

interface JoinCommunityDialogProps {
  /** What the link ended in that led here. */
  code?: string;
  onClose: () => void;
}

/** Another link may be opened while one is looked at. */
export default function JoinCommunityDialog(props: JoinCommunityDialogProps) {
  return <InvitationDialog key={props.code} {...props} />;
}

function InvitationDialog({ code = "", onClose }: JoinCommunityDialogProps) {
  const engine = useEngine();
  const word = useServerFeature("community-channels") ? "community" : "workspace";
  const action = useAction(describeCheck);
  /** What a link has led to, which may be a community's own name for its invitation: typed, it would be no code. */
  const [linked, setLinked] = useState(() => inviteCodeOfLinkEnd(code));
  const [typed, setTyped] = useState(linked);
  const [found, setFound] = useState<{ code: string; preview: InvitePreview } | null>(null);

  const check = () => {
    const judged = checkInviteCode(typed);
    const asked =
      typed === linked ? linked : (findInviteCode(typed) ?? (judged.kind === "ok" ? judged.code : null));
    if (!asked) {
      return action.setError(
        judged.kind === "invalid" ? judged.reason : "Enter the invitation code you were given.",
      );
    }
    setLinked(asked);
    setTyped(asked);
    const look = async () => setFound({ code: asked, preview: await previewInvite(engine, asked) });
    void action.run(look, "looksUp");
  };
  const checkLinked = useEffectEvent(() => {
    if (linked) check();
  });
  useEffect(() => checkLinked(), []);

  if (found) return <Landing {...found} word={word} onClose={onClose} onOther={() => setFound(null)} />;
  return (
    <FormDialog
      title={`Join a ${word}`}
      submit={{ label: "Continue", busyLabel: "Checking…" }}
      action={action}
      onSubmit={check}
      onClose={onClose}
    >
      <div className="join-community-dialog-code">
        <TextField
          label="Invitation code"
          hint="Ask a member for one. You can paste the whole invite message or link."
          placeholder="ABCD-EFGH-JKLM"
          autoComplete="off"
          spellCheck={false}
          value={typed}
          onValue={setTyped}
          data-autofocus
        />
      </div>
    </FormDialog>
  );
}

interface LandingProps {
  code: string;
  preview: InvitePreview;
  word: string;
  onClose: () => void;
  onOther: () => void;
}

function Landing({ code, preview, word, onClose, onOther }: LandingProps) {
  const engine = useEngine();
  const [describe] = useState(() => describeWith(`Couldn't join the ${word}.`));
  const action = useAction(describe);
  const { org, alreadyMember, banned, invitesPaused } = preview;
  const { id, name, description, memberCount, accent, bannerRev } = org;
  const open = () => {
    onClose();
    openCommunity(id);
  };
  const join = () =>
    action.run(async (left) => {
      const joined = await acceptInvite(engine, code);
      if (left.aborted) {
        engine.notice("info", `You've joined ${name}.`);
        return;
      }
      onClose();
      openCommunity(joined.id);
    });
  const label = alreadyMember ? "You're already in. Open it" : `Join ${name}`;
  return (
    <ModalDialog
      title={`Join ${name}`}
      className={accent ? "c-accent" : undefined}
      vars={computeAccentStyle(accent)}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="button secondary" disabled={action.busy} onClick={onOther}>
            Use a different code
          </button>
          <button
            type="button"
            className="button"
            data-autofocus
            disabled={action.busy || (!alreadyMember && (banned || invitesPaused))}
            onClick={() => (alreadyMember ? open() : void join())}
          >
            <span className="join-community-dialog-label">{action.busy ? "Joining…" : label}</span>
          </button>
        </>
      }
    >
      <div className="join-community-dialog-card">
        <ErrorBanner text={action.error} />
        <AccentBanner kind="inviteBanner" id={code} revision={bannerRev} accent={accent} />
        <CommunityAvatar orgId={id} name={name} photoRev={null} size={64} />
        <p className="faint">You've been invited to join</p>
        <h3 dir="auto">{name}</h3>
        {memberCount !== undefined && (
          <p className="faint">
            <MemberCount of={memberCount} />
          </p>
        )}
        {description && <p dir="auto">{description}</p>}
        {!alreadyMember && <p className="muted">{placeText(preview)}</p>}
        {!alreadyMember && banned && (
          <p className="banner error" role="alert">
            You've been banned from this {word}, so you can't join it.
          </p>
        )}
        {!alreadyMember && !banned && invitesPaused && (
          <p className="banner warning" role="status">
            This {word} has paused new members for now. Try again later.
          </p>
        )}
      </div>
    </ModalDialog>
  );
}

function placeText({ role, branch, team }: InvitePreview): string {
  const place = [branch && ` in ${branch.name}`, team && `, team ${team.name}`].filter(Boolean).join("");
  return `You'll join as ${getRoleLabel(role).toLowerCase()}${place}.`;
}
