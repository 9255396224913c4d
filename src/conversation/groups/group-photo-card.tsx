/** The picture of a group, for everybody to see and for those who run it to change. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { describeWith } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FileButton } from "../../application/ui/forms/file-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { GroupAvatar } from "../../application/ui/pictures/user-photos";
import { prepareIconImage } from "../../media/pictures/profile-pictures";
import { removeGroupPhoto, setGroupPhoto } from "./group-photo";
import { SubjectCard } from "./subject-card";
import "./group-photo-card.css";

const describe = describeWith("Couldn't change the photo.");

interface GroupPhotoCardProps {
  group: Conversation;
  title: string;
}

export function GroupPhotoCard({ group, title }: GroupPhotoCardProps) {
  const engine = useEngine();
  const { busy, error, run } = useAction(describe);
  const hasPhotos = useServerFeature("group-photos");
  const { id, photoRev, canManage } = group;
  if (!hasPhotos) return null;
  const pick = async (file: File) => setGroupPhoto(engine, id, await prepareIconImage(file));
  return (
    <SubjectCard>
      <div className="group-photo-card-row">
        <GroupAvatar conversationId={id} name={title} photoRev={photoRev} size={52} />
        {canManage && (
          <FileButton accept="image/*" disabled={busy} onFile={(file) => void run(() => pick(file))}>
            {photoRev === null ? "Add a group photo" : "Change group photo"}
          </FileButton>
        )}
        {canManage && photoRev !== null && (
          <button
            type="button"
            className="button secondary small"
            disabled={busy}
            onClick={() => void run(() => removeGroupPhoto(engine, id))}
          >
            Remove group photo
          </button>
        )}
      </div>
      <ErrorBanner text={error} />
      {canManage && (
        <p className="faint">
          Everyone in the group sees it. Like the group's name, it isn't end-to-end encrypted.
        </p>
      )}
    </SubjectCard>
  );
}
