/** The pictures of a profile: they are saved as soon as they are chosen. */
import { type ReactNode, useState } from "react";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { FileButton } from "../../../application/ui/forms/file-button";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { Setting } from "../../../application/ui/settings/setting";
import { Card } from "../../../application/ui/settings/settings-card";
import { type OwnPicture, type OwnUser, removeOwnPicture, uploadOwnPicture } from "../../../people/own-user";
import {
  AVATAR_MEDIA_TYPES,
  avatarMediaBytes,
  BANNER_TYPES,
  bannerBytes,
  checkAvatarMedia,
  isClip,
  MEDIA_LIMITS,
} from "./media-files";

/**
 * The hints below are built from the same limits that checkAvatarMedia tests sizes against, so the
 * words and the check stay in step.
 */
const { avatarImageMb, clipMb, clipSeconds, bannerAnimatedMb } = MEDIA_LIMITS;

interface ProfileMediaProps {
  /**
   * While this is null the file buttons are disabled and no remove buttons are shown.
   */
  user: OwnUser | null;
  onChanged: () => void;
  /**
   * Further settings, placed at the top of the same card.
   */
  children: ReactNode;
}

/**
 * Each choice of a file starts its own upload, and each removal its own request; there is no save
 * button. One action covers them, so the buttons here are disabled together while any of them
 * runs.
 */
export function ProfileMedia({ user, onChanged, children }: ProfileMediaProps) {
  const engine = useEngine();
  const action = useAction();
  // What the status line says during a step. It is shown only while the action is busy, so the old
  // text can stay here afterwards.
  const [doing, setDoing] = useState("");
  // The common path of uploads and removals. The text is set before the step so that it is visible
  // during the wait, and onChanged comes after it, so a step that throws doesn't report a change.
  // A problem found beforehand goes to the action along with the work.
  const start = (text: string, step: () => Promise<void>, problem: string | null = null) =>
    action.submit(problem, async () => {
      setDoing(text);
      await step();
      onChanged();
    });
  // The size is checked on the file as picked, before any conversion: a 13 MB video gives "Video
  // clips can be up to 12 MB." and a 5 MB GIF the message with 4 MB. Converting happens inside the
  // step, so its failures reach the banner too.
  const chooseAvatar = (file: File) =>
    start(
      isClip(file) ? "Converting your clip…" : "Uploading…",
      async () => uploadOwnPicture(engine, "avatarMedia", await avatarMediaBytes(file)),
      checkAvatarMedia(file),
    );
  // The bytes are prepared within the step, so the status line covers that work as well as the
  // upload.
  const chooseBanner = (file: File) =>
    start("Uploading…", async () => uploadOwnPicture(engine, "banner", await bannerBytes(file)));
  // A plain function that returns a button, not a component, so it can use the action and start
  // directly. The kind names which of the pictures is removed.
  const removeButton = (kind: OwnPicture) => (
    <button
      type="button"
      className="button secondary small"
      disabled={action.busy}
      onClick={() => start("Removing…", () => removeOwnPicture(engine, kind))}
    >
      Remove
    </button>
  );
  return (
    <>
      <ErrorBanner text={action.error} />
      <Card>
        {children}
        <Setting
          title="Animated avatar"
          hint={`GIF or WebP up to ${avatarImageMb} MB and 1024 px, or a video up to ${clipSeconds} seconds (${clipMb} MB): it plays as a 3 second silent loop, everywhere you appear: messages, member lists and your profile. With reduced motion it doesn't play.`}
        >
          <FileButton accept={AVATAR_MEDIA_TYPES} disabled={action.busy || !user} onFile={chooseAvatar}>
            {user?.avatarMedia ? "Change" : "Add a GIF, WebP or clip"}
          </FileButton>
          {user?.avatarMedia && removeButton("avatarMedia")}
        </Setting>
        <Setting
          title="Banner"
          hint={`A picture (cropped to 1200 × 480), or an animated GIF or WebP up to ${bannerAnimatedMb} MB. Video banners aren't supported.`}
        >
          <FileButton accept={BANNER_TYPES} disabled={action.busy || !user} onFile={chooseBanner}>
            {user?.profileBanner ? "Change banner" : "Add banner"}
          </FileButton>
          {user?.profileBanner && removeButton("banner")}
        </Setting>
      </Card>
      <p className="muted" role="status">
        {action.busy && doing}
      </p>
    </>
  );
}
