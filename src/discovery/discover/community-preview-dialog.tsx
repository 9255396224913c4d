/** A community before one is in it: what it is about, its rules, its open channels, and the way in. */
import type { Org } from "../../../contract/communities/community-records";
import type { CommunityPreview } from "../../../contract/communities/discovery-records";
import { failWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CloseButton } from "../../application/ui/dialogs/leaving-dialogs";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { ChannelKindIcon } from "../../community/channels/channel-kinds";
import { MemberCount } from "../../i18n/member-count";
import { AccentBanner } from "../accent-banner";
import { ApplicationQuestions, useApplication } from "./application-form";
import { previewCommunity } from "./discover-api";
import { WayInto } from "./way-in-bar";
import "./community-preview-dialog.css";

/**
 * The cut is made in About: of 35 open channels the first 20 are shown, in the order in which the
 * service sent them.
 */
const MOST_CHANNELS = 20;

interface CommunityPreviewDialogProps {
  id: string;
  onClose: () => void;
}

/**
 * Ties the loaded preview to the user's application. Footer and questions are given the same
 * application object, so they share one open state, one set of answers and one action, whose error
 * appears below the questions.
 */
export function CommunityPreviewDialog({ id, onClose }: CommunityPreviewDialogProps) {
  const engine = useEngine();
  // The moderators may answer an application while its writer looks at the community.
  const answered = useAppState(({ moderationRev }) => moderationRev);
  // The loader doesn't read answered. It is among the dependencies so that a new moderation
  // revision loads the preview again.
  const preview = useOnlineData(
    () => previewCommunity(engine, id).catch(failWith("Couldn't load this community.")),
    [engine, id, answered],
  );
  // Reloading is passed on as onChanged, so a sent application shows up in the preview that
  // follows. The hook is called here and not inside Loaded, so the answers don't depend on what
  // Loaded draws at the moment.
  const application = useApplication(id, preview.reload);
  // Undefined until the first answer is in. The title and the head say "Community" for that time,
  // and there is no footer yet.
  const community = preview.data?.community;
  return (
    <ModalDialog
      title={community?.name ?? "Community"}
      className="community-preview-dialog"
      header={<Head community={community} />}
      footer={preview.data && <WayInto preview={preview.data} application={application} onClose={onClose} />}
      isWritten={application.isWritten}
      onClose={onClose}
    >
      <Loaded from={preview}>
        {(data) => (
          <div className="community-preview-dialog-parts">
            <About preview={data} />
            <ApplicationQuestions application={application} questions={data.community.joinQuestions ?? []} />
            <ErrorBanner text={application.action.error} />
          </div>
        )}
      </Loaded>
    </ModalDialog>
  );
}

/**
 * Takes the community alone, not the whole preview, because it is drawn before there is one.
 */
interface HeadProps {
  /** Not there until it has been loaded. */
  community: Org | undefined;
}

/**
 * Replaces the dialog's usual header, so it has to bring its own close button. That is drawn
 * without waiting for the community, so one can also leave while it loads or after it failed to.
 * Banner, picture and member count follow with the data.
 */
function Head({ community }: HeadProps) {
  return (
    <div className="community-preview-dialog-head">
      <CloseButton />
      {community && (
        <AccentBanner
          kind="banner"
          id={community.id}
          revision={community.bannerRev}
          accent={community.accent}
        />
      )}
      <div className="community-preview-dialog-who">
        {community && (
          <CommunityAvatar
            orgId={community.id}
            name={community.name}
            photoRev={community.photoRev}
            size={72}
          />
        )}
        <div>
          <h2 dir="auto">{community?.name ?? "Community"}</h2>
          {community && (
            <p className="faint">
              <MemberCount of={community.memberCount} />
            </p>
          )}
        </div>
      </div>
    </div>
  );
}

/**
 * Leaves out each part that has nothing to show, heading included, so a community without rules or
 * open channels gets no empty section. For a community with none of the three nothing is drawn at
 * all.
 */
function About({ preview: { community, channels } }: { preview: CommunityPreview }) {
  const { description, rules } = community;
  return (
    <>
      {description && <p dir="auto">{description}</p>}
      {rules && (
        <section aria-label="Rules">
          <h3>Rules</h3>
          <p className="community-preview-dialog-rules" dir="auto">
            {rules}
          </p>
        </section>
      )}
      {channels.length > 0 && (
        <section aria-label="Channels everyone can see">
          <h3>Channels everyone can see</h3>
          <ul>
            {channels.slice(0, MOST_CHANNELS).map((channel) => (
              <li key={channel.id} className="chip" title={channel.topic ?? undefined}>
                <ChannelKindIcon {...channel} size={14} />
                <span dir="auto">{channel.name}</span>
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  );
}
