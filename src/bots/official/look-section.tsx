/** What a bot is called in this community, and what it looks like there. */
import { ImagePlus } from "lucide-react";
import { useState } from "react";
import { OFFICIAL_BOT_LIMITS } from "../../../contract/bots/official/bot-settings";
import { validateLookName } from "../../../contract/bots/official/settings-problems";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FileButton } from "../../application/ui/forms/file-button";
import { ErrorBanner, submitForm } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { prepareIconImage } from "../../media/pictures/profile-pictures";
import { BotTag } from "../../people/look/badges";
import { OfficialBotIcon } from "./bot-picture";
import { describeOfficialBotError, displayNameOf } from "./bot-words";
import {
  type CommunityOfficialBot,
  type OfferedBot,
  resetOfficialBotAvatar,
  setOfficialBotAvatar,
  updateOfficialBot,
} from "./official-bots-api";
import "./look-section.css";

/**
 * Serves both the field's maxLength and the count in its hint, so the two name the same limit.
 */
const LONGEST = OFFICIAL_BOT_LIMITS.lookName;

/**
 * The bot comes apart from offered because offered.bot can be null, while this section needs one
 * that the community has. The window shows the section for a bot that is turned on.
 */
interface LookProps {
  orgId: string;
  offered: OfferedBot;
  bot: CommunityOfficialBot;
  canEdit: boolean;
}

/**
 * Owns the draft of the name, because LookEditor is unmounted when it closes. The field shows
 * typed, then the saved name, then "". The fallback is ?? and not ||, so a field that was emptied
 * stays empty: typed "" over a saved "Bob" shows "", not "Bob".
 */
export function OfficialBotLookSection({ orgId, offered, bot, canEdit }: LookProps) {
  // While this is true, the Change button gives way to the editor. Cancel sets it back without
  // touching typed.
  const [isEditing, setEditing] = useState(false);
  /** Closing the fields keeps it for the next time. */
  const [typed, setTyped] = useState<string | null>(null);
  const { name } = offered.entry;
  return (
    <section aria-label="Look in this server">
      <h3>Look in this server</h3>
      <div className="look-section">
        <OfficialBotIcon offered={offered} size={44} />
        <span className="two-lines">
          <strong dir="auto">
            {displayNameOf(offered)} <BotTag />
          </strong>
          <small>
            {bot.look.name ? `Named by this community · Vantro's ${name}` : "Its standard name and picture"}
          </small>
        </span>
        {canEdit && !isEditing && (
          <button type="button" className="button secondary small" onClick={() => setEditing(true)}>
            Change
          </button>
        )}
      </div>
      {isEditing && (
        <LookEditor
          orgId={orgId}
          standard={name}
          bot={bot}
          name={typed ?? bot.look.name ?? ""}
          onName={setTyped}
          onClose={() => setEditing(false)}
        />
      )}
    </section>
  );
}

interface LookEditorProps {
  orgId: string;
  /** The name that the bot has everywhere else. */
  standard: string;
  bot: CommunityOfficialBot;
  name: string;
  /**
   * Null drops the draft, after which the field follows the saved name again. An empty string is a
   * draft like any other.
   */
  onName: (name: string | null) => void;
  onClose: () => void;
}

/**
 * The name is controlled from above, while the picture has no draft: choosing or resetting one is
 * sent at once, without Save name.
 */
function LookEditor({ orgId, standard, bot: { key, look }, name, onName, onClose }: LookEditorProps) {
  const engine = useEngine();
  // One action is shared by the name, the picture and the reset, so a request under way disables
  // the buttons for the others, and their errors share one banner.
  const { busy, error, run, submit } = useAction(describeOfficialBotError);
  // Counts code points of the trimmed name, as spreading a string goes by those: " Bob 👋 " counts
  // 5, where length would say 6 for the same trimmed text.
  const length = [...name.trim()].length;
  const save = () =>
    submit(validateLookName(name), async () => {
      // A name of nothing but spaces trims to "" and is sent as null, which takes the community's
      // name away. The body holds look alone, so the switch and the settings aren't part of this
      // change.
      await updateOfficialBot(engine, orgId, key, { look: { name: name.trim() || null } });
      // Reached after the update has succeeded. If it throws, the draft and the open editor stay
      // for another try. Without dropping the draft here, it would hide a later saved name when
      // the editor is opened again.
      onName(null);
      onClose();
    });
  // The picture is prepared inside run, so busy covers that work too, and a file that can't be
  // prepared ends up in the same error as a failed upload. The editor stays open afterwards.
  const choose = (file: File) =>
    run(async () => setOfficialBotAvatar(engine, orgId, key, await prepareIconImage(file)));
  return (
    <form className="look-section-editor" noValidate onSubmit={(event) => submitForm(event, save)}>
      <NameField
        label="Name here"
        hint={`${length} of ${LONGEST}. Empty goes back to “${standard}”.`}
        dir="auto"
        placeholder={standard}
        maxLength={LONGEST}
        value={name}
        onValue={onName}
        first
      />
      <div className="look-section-buttons">
        <FileButton accept="image/*" disabled={busy} onFile={(file) => void choose(file)}>
          <ImagePlus size={14} aria-hidden /> Picture
        </FileButton>
        {look.photoRev !== null && (
          <button
            type="button"
            className="button secondary small"
            disabled={busy}
            onClick={() => void run(() => resetOfficialBotAvatar(engine, orgId, key))}
          >
            Standard picture
          </button>
        )}
        <button type="button" className="button secondary small" disabled={busy} onClick={onClose}>
          Cancel
        </button>
        <button type="submit" className="button small" disabled={busy}>
          {busy ? "Saving…" : "Save name"}
        </button>
      </div>
      <ErrorBanner text={error} />
    </form>
  );
}
