/** Sending in a decoration of one's own. */
import { useEffect, useState } from "react";
import { cutText } from "../../../../contract/text/cutting";
import { getApiBase } from "../../../application/api/config";
import { describeWith } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { FileButton } from "../../../application/ui/forms/file-button";
import { ErrorBanner, TextField } from "../../../application/ui/forms/forms";
import { decorationTemplateUrl, submitDecoration } from "../../../people/look/collectibles-api";
import { checkDecorationFile, DECORATION_UPLOAD_RULES } from "../../../people/look/decoration-file";
import { StyledAvatar } from "../../../people/look/user-avatar";
import type { Wearer } from "./look-samples";

/**
 * Caps both the name suggested from a file and what can be typed in the field, so a suggestion
 * fits the field it lands in.
 */
const LONGEST_NAME = 32;
/**
 * Side of the avatar in the preview, in pixels. The picked picture is drawn over it at 1.2 times
 * that, 180, so that the frame reaches past the edge of the face.
 */
const FACE = 150;

/**
 * The picker's accept list and the limits in the instructions are read from this one table, so a
 * changed rule shows up in both places.
 */
const { types, megabytes, minSide, maxSide } = DECORATION_UPLOAD_RULES;

const describeFailure = describeWith("It couldn't be sent. Try again.");

/** A name for people, from that of a file. */
export function decorationNameOf(fileName: string): string {
  // Drops the last extension, then turns each run of hyphens and underscores into one space:
  // "my-frame__v2.final.png" becomes "my frame v2.final". A name without a dot keeps its full
  // text, and ".png" leaves nothing. Trimming comes before cutting, so spaces at the ends don't
  // use up the allowed length.
  const words = fileName.replace(/\.[^.]*$/, "").replace(/[-_]+/g, " ");
  return cutText(words.trim(), LONGEST_NAME);
}

interface MakeDecorationDialogProps {
  who: Wearer;
  /** Where the service keeps the picture to draw on; null while that isn't known. */
  templateUrl: string | null;
  /**
   * Called once the upload has gone through. The dialog doesn't close itself, so closing it is up
   * to the parent.
   */
  onSent: () => void;
  onClose: () => void;
}

/**
 * Holds the picked file, its name and the promise of originality until the user sends them in.
 * Picking a file checks it and shows it over the wearer's avatar; sending reads its bytes and
 * hands them to the service. A picked file or a ticked box marks the dialog as written, while a
 * typed name alone doesn't.
 */
export default function MakeDecorationDialog(props: MakeDecorationDialogProps) {
  const { who, templateUrl, onSent, onClose } = props;
  const engine = useEngine();
  const action = useAction(describeFailure);
  const [file, setFile] = useState<File | null>(null);
  const [name, setName] = useState("");
  const [isOriginal, setOriginal] = useState(false);
  // A local address for the preview, so the picture can be seen on the avatar before anything is
  // uploaded.
  const pictureUrl = useObjectUrl(file);

  // The check comes before any state changes, so a refused file leaves an earlier good one and its
  // name in place. Setting the error on each pick also clears the message of the previous attempt
  // once a good file is chosen.
  const pick = async (picked: File) => {
    const problem = await checkDecorationFile(picked);
    action.setError(problem);
    if (problem) return;
    setFile(picked);
    // A name already typed wins over the one from the file; one made of spaces counts as empty.
    // The updater form reads the name as it is after the awaited check, so words typed meanwhile
    // aren't overwritten.
    setName((current) => (current.trim() ? current : decorationNameOf(picked.name)));
  };
  // Runs inside the action, which supplies the busy state and the error text. A failed read or
  // upload throws before onSent, so the dialog keeps its contents for another try.
  const send = async () => {
    if (!file) return;
    await submitDecoration(engine, name, new Uint8Array(await file.arrayBuffer()));
    onSent();
  };
  // Spreading the string counts code points instead of UTF-16 units: a lone "🙂" has a length of 2
  // but counts as 1 here, so it isn't enough for a name.
  const isReady = file !== null && [...name.trim()].length >= 2 && isOriginal;
  const footer = (
    <button
      type="button"
      className="button"
      disabled={!isReady || action.busy}
      onClick={() => void action.run(send)}
    >
      {action.busy ? "Sending…" : "Send it in"}
    </button>
  );
  return (
    <ModalDialog
      title="Make a decoration"
      wide
      isWritten={file !== null || isOriginal}
      footer={footer}
      onClose={onClose}
    >
      <div className="make-decoration">
        <p>
          Draw a frame for avatars and send it in. Once Vantro's team approves it, anyone can wear it, with
          your name on it.
        </p>
        <ul>
          <li>
            Square, {minSide} to {maxSide} pixels (512 × 512 works best), PNG, WebP or GIF with a see-through
            background, up to {megabytes} MB. Animated is fine.
          </li>
          <li>
            Keep the middle circle empty: that's where the avatar goes.{" "}
            <a
              href={templateUrl === null ? decorationTemplateUrl() : getApiBase() + templateUrl}
              download="vantro-decoration-template.png"
            >
              Get the template
            </a>
          </li>
          <li>
            Keep big pieces to the top and sides. The bottom strip sits right above the name, so keep it
            light.
          </li>
          <li>
            <strong>Only your own original work.</strong> No art saved from the internet or another app, and
            no traced or edited copies of someone else's work. Copies are taken down and can cost you your
            Artist badge.
          </li>
          <li>No nudity, gore, hate, or other people's logos and characters.</li>
        </ul>
        <div className="banner">
          <span>
            Get your first one approved and you earn the <strong>Artist</strong> badge, your decorations on
            your profile for anyone to try on, room for 6 waiting at once (3 until then), and a count of how
            many people wear each one.
          </span>
        </div>
        <section className="make-decoration-preview" aria-label="Preview">
          <StyledAvatar {...who.face} size={FACE} />
          {pictureUrl && (
            <img src={pictureUrl} width={FACE * 1.2} height={FACE * 1.2} alt="Your decoration" />
          )}
        </section>
        <ErrorBanner text={action.error} />
        <FileButton accept={types.join()} disabled={action.busy} onFile={(picked) => void pick(picked)}>
          {file ? "Pick another picture" : "Pick a picture"}
        </FileButton>
        <TextField
          label="Name"
          placeholder="Name it"
          maxLength={LONGEST_NAME}
          dir="auto"
          disabled={action.busy}
          value={name}
          onValue={setName}
        />
        <label className="check">
          <input
            type="checkbox"
            checked={isOriginal}
            disabled={action.busy}
            onChange={(event) => setOriginal(event.target.checked)}
          />
          I made this myself. It isn't taken from someone else or the internet.
        </label>
      </div>
    </ModalDialog>
  );
}

/**
 * Gives a file an object URL for as long as it is the current one. The browser keeps the file's
 * data reachable until such a URL is revoked, so the cleanup does that when another file is picked
 * and when the dialog goes away. The URL is made in an effect, so the first render after a pick
 * still returns the earlier value, null at first.
 */
function useObjectUrl(file: File | null): string | null {
  const [url, setUrl] = useState<string | null>(null);
  useEffect(() => {
    if (!file) return;
    const made = URL.createObjectURL(file);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return url;
}
