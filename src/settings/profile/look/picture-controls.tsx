/*
 * Shows the user's profile picture with buttons to change or remove it, both of which take effect
 * at once and don't wait for the profile draft to be saved. The picture's revision comes from the
 * app state and decides whether there is one to remove. Upload and removal share one action, so
 * neither can be started from here while the other is running.
 */
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { FileButton } from "../../../application/ui/forms/file-button";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { UserPhotoAvatar } from "../../../application/ui/pictures/user-photos";
import { Setting } from "../../../application/ui/settings/setting";
import { prepareIconImage } from "../../../media/pictures/profile-pictures";
import { removeOwnPicture, uploadOwnPicture } from "../../../people/own-user";
import { useProfileDraft } from "../profile-draft";

export function PictureControls() {
  const engine = useEngine();
  const me = useAppState((state) => state.me);
  // The user may be missing from the table or have no revision. Both end up as null, which the
  // checks below rely on to mean "no picture".
  const photoRev = useAppState(({ users }) => (me ? users[me.userId]?.photoRev : null)) ?? null;
  // The name being typed is shown before it is saved. Outside a draft, or with the field emptied,
  // the saved name is used.
  const typedName = useProfileDraft()?.draft.displayName;
  const action = useAction();
  // Has to stay below the hooks, since React needs them to run in the same order on every render.
  if (!me) return null;
  const upload = (file: File) =>
    void action.run(async () => uploadOwnPicture(engine, "photo", await prepareIconImage(file)));
  return (
    <>
      <ErrorBanner text={action.error} />
      <Setting
        icon={
          <UserPhotoAvatar
            userId={me.userId}
            name={typedName || me.displayName}
            colorIndex={me.avatarColor}
            photoRev={photoRev}
            size={64}
          />
        }
        title="Profile picture"
        hint="Upload a JPG, PNG or WebP. Your picture updates immediately."
      >
        <FileButton accept="image/*" disabled={action.busy} onFile={upload}>
          {photoRev === null ? "Add photo" : "Change photo"}
        </FileButton>
        {photoRev !== null && (
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => void action.run(() => removeOwnPicture(engine, "photo"))}
          >
            Remove
          </button>
        )}
      </Setting>
    </>
  );
}
