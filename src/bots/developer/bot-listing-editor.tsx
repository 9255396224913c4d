/** How one of the user's bots stands in the public directory. */
import { useState } from "react";
import {
  BOT_CATEGORIES,
  BOT_CATEGORY_LABELS,
  type BotCategory,
  LONGEST_BOT_DESCRIPTION,
} from "../../../contract/bots/bot-categories";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { UnsavedChanges } from "../../application/ui/dialogs/unsaved-changes";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { type BotListing, fetchBotListing, saveBotListing } from "./developer-api";

/**
 * Built once when the module loads, in the order of BOT_CATEGORIES.
 */
const CATEGORIES = BOT_CATEGORIES.map((value) => ({ value, label: BOT_CATEGORY_LABELS[value] }));

/**
 * Turns a stored listing into what the fields can show: "unknown" becomes "other", and any other
 * category stays as it is.
 */
function shownOf({ category, description }: BotListing): { category: BotCategory; description: string } {
  return { category: category === "unknown" ? "other" : category, description };
}

interface BotListingEditorProps {
  botId: string;
  botName: string;
  /**
   * While the bot is private the switch can't turn a listing on, but one that is still on can be
   * turned off.
   */
  isPublic: boolean;
}

export function BotListingEditor({ botId, botName, isPublic }: BotListingEditorProps) {
  const engine = useEngine();
  // Making the bot private takes it out of the directory.
  const loaded = useOnlineData(() => fetchBotListing(engine, botId), [engine, botId, isPublic]);
  // What the server last said, from loading or from saving. Edits are kept apart from it, in
  // typed.
  const listing = loaded.data;
  const { busy, error, run } = useAction();
  // Holds only the fields that have been touched. The rest follow the listing, so a reload shows
  // through in them without disturbing an edit.
  const [typed, setTyped] = useState<{ category?: BotCategory; description?: string }>({});
  // The category as stored, before shownOf replaces "unknown".
  const known = listing?.category;
  // What comes later wins: defaults, then the listing, then edits. With "Rolls dice" stored and
  // "Rolls a die" typed, the field shows "Rolls a die" beside the stored category. Without a
  // listing the spread adds nothing, and the defaults remain.
  const { category = "other", description = "" } = { ...(listing && shownOf(listing)), ...typed };
  // Compares with the raw category, so a stored "unknown" counts as changed from the start and
  // Save can store "other" without an edit. That is why the notice of unsaved changes asks for a
  // typed field too. Spaces around the description don't count as a change.
  const isChanged = category !== known || description.trim() !== listing?.description;
  // Sends the fields along with listed, so flipping the switch also saves pending edits. The Save
  // button passes the present value of listed, which leaves it unchanged.
  const save = (listed: boolean) =>
    void run(async () => {
      // The answer takes the place of the loaded listing, so no second fetch is needed. If saving
      // fails, neither this nor the next line takes effect, and the edits stay in the fields.
      loaded.replace(await saveBotListing(engine, botId, { category, description, listed }));
      setTyped({});
    });
  return (
    <details>
      <summary>List in the directory{listing?.listed && " · listed"}</summary>
      <ErrorBanner text={loaded.error} />
      {listing && (
        <div className="developer-listing" data-unmissed>
          <UnsavedChanges active={Object.keys(typed).length > 0 && isChanged} />
          <SwitchSetting
            title={`Show ${botName} in Community bots`}
            label={`List ${botName} in the directory`}
            hint={
              isPublic
                ? "People who run a community can find it there and add it."
                : "Make the bot public first: only public bots can be listed."
            }
            on={listing.listed}
            disabled={busy || (!isPublic && !listing.listed)}
            onChange={save}
          />
          <SelectField
            label="Category"
            value={category}
            options={CATEGORIES}
            onValue={(next) => setTyped({ ...typed, category: next })}
          />
          <TextArea
            label={`Short description (${description.length}/${LONGEST_BOT_DESCRIPTION})`}
            placeholder="What it does, in a sentence."
            rows={2}
            maxLength={LONGEST_BOT_DESCRIPTION}
            value={description}
            onValue={(next) => setTyped({ ...typed, description: next })}
          />
          <ErrorBanner text={error} />
          <button
            type="button"
            className="button small"
            disabled={busy || !isChanged}
            onClick={() => save(listing.listed)}
          >
            {busy ? "Saving…" : "Save"}
          </button>
        </div>
      )}
    </details>
  );
}
