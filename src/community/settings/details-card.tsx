/** What members see of their community everywhere: its picture, its name and what it is about. */
import { nameProblem } from "../../../contract/accounts/name-rules";
import type { Org } from "../../../contract/communities/community-records";
import { COMMUNITY_SETTINGS_LIMITS } from "../../../contract/communities/community-settings-rules";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FileButton } from "../../application/ui/forms/file-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Card } from "../../application/ui/settings/settings-card";
import { animatedImageBytes, prepareIconImage } from "../../media/pictures/profile-pictures";
import { COMMUNITY_ADMIN_FEATURES, trimToNull } from "../moderation/safety";
import { type OrgChanges, removeOrgPhoto, setOrgPhoto, updateOrg } from "../org-api";
import { useOrgDraft } from "./org-draft";
import "./details-card.css";

/**
 * Shows a community's details in two forms: a card to read, and a card to edit with a photo part
 * and a text part. The photo is saved as soon as a file is picked, while name and description wait
 * in a draft until the form is submitted. Each part has its own state, so changing the photo
 * leaves unsaved text alone. The two constants are length limits in characters; this one applies
 * where the server lacks the settings feature.
 */
const LONGEST_NAME = 80;
const LONGEST_DESCRIPTION = 500;

/**
 * The read-only card. A description of null shows the fallback sentence.
 */
export function AboutCard({ description }: Org) {
  return (
    <Card title="About" sub="Only owners and admins can change the community's name, description and photo.">
      <p className="details-card-about" dir="auto">
        {description ?? "No description."}
      </p>
    </Card>
  );
}

export function DetailsCard({ org }: { org: Org }) {
  return (
    <Card
      title="Community details"
      sub="Members see the name, description and photo. They aren't end-to-end encrypted."
    >
      <Photo org={org} />
      <Details org={org} />
    </Card>
  );
}

/**
 * A photoRev of null means that there is no photo: the button then says "Add photo" and there is
 * nothing to remove. Adding, changing and removing share one action, so they can't overlap.
 */
function Photo({ org: { id, name, photoRev } }: { org: Org }) {
  const engine = useEngine();
  const action = useAction();
  const mayMove = useServerFeature("animated-community-images");
  // Prepares the picture before anything is sent, so a file that can't be prepared leaves the
  // current photo in place.
  const change = async (file: File) => {
    // The animated version is tried first. When it yields null, the file goes through
    // prepareIconImage instead, so the upload below has bytes in either case.
    const bytes = (await animatedImageBytes(file, "icon", mayMove)) ?? (await prepareIconImage(file));
    await setOrgPhoto(engine, id, bytes);
  };
  return (
    <>
      <div className="details-card-photo">
        <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={56} />
        <FileButton
          accept="image/*"
          disabled={action.busy}
          onFile={(file) => void action.run(() => change(file))}
        >
          {photoRev === null ? "Add photo" : "Change photo"}
        </FileButton>
        {photoRev !== null && (
          <button
            type="button"
            className="button plain small"
            disabled={action.busy}
            onClick={() => void action.run(() => removeOrgPhoto(engine, id))}
          >
            Remove
          </button>
        )}
        {mayMove && <p className="field-hint">A GIF or WebP stays animated (up to 4 MB).</p>}
      </div>
      <ErrorBanner text={action.error} />
    </>
  );
}

/**
 * Used both as field labels and as the names given to DraftForm, so the two can't drift apart.
 */
const NAMES = { name: "Name", description: "Description" };

function Details({ org }: { org: Org }) {
  const engine = useEngine();
  // Decides the longest name the field accepts: the contract's limit with this feature,
  // LONGEST_NAME without it.
  const hasLongNames = useServerFeature(COMMUNITY_ADMIN_FEATURES.settings);
  const draft = useOrgDraft({
    org,
    // Text fields need a string, so a missing description becomes an empty one here. changesOf
    // goes the other way with trimToNull, which keeps an untouched empty field from counting as a
    // change.
    read: ({ name, description }) => ({ name, description: description ?? "" }),
    // Compares against the base that the draft hands over and sends just the differences. The same
    // changes are returned to the draft as the result of the save.
    save: async (value, base) => {
      const changes = changesOf(value, base);
      await updateOrg(engine, org.id, changes);
      return changes;
    },
  });
  const { name, description } = draft.value;
  // Holds the form while the name has a problem or nothing differs from the stored community.
  // Because changesOf trims first, adding a space after "Chess" still counts as no change.
  const isHeld = nameProblem(name) !== null || Object.keys(changesOf(draft.value, org)).length === 0;
  return (
    <DraftForm draft={draft} names={NAMES} problem={isHeld ? "" : null}>
      <NameField
        label={NAMES.name}
        dir="auto"
        maxLength={hasLongNames ? COMMUNITY_SETTINGS_LIMITS.name : LONGEST_NAME}
        value={name}
        onValue={(text) => draft.change({ name: text })}
      />
      <TextArea
        label={NAMES.description}
        rows={2}
        maxLength={LONGEST_DESCRIPTION}
        value={description}
        onValue={(text) => draft.change({ description: text })}
      />
    </DraftForm>
  );
}

/** Only what this person has changed: somebody else may be at the rest. */
function changesOf(value: { name: string; description: string }, base: Org): OrgChanges {
  // Trimmed before comparing, so that what is compared is also what gets sent.
  const name = value.name.trim();
  const description = trimToNull(value.description);
  // Spreading false adds no key, so an unchanged field is absent and not sent as undefined. With
  // the base "Chess" and "Weekly games", changing only the name to "Chess Club" gives { name:
  // "Chess Club" }. Clearing the description gives { description: null }, which differs from
  // leaving it out.
  return {
    ...(name !== base.name && { name }),
    ...(description !== base.description && { description }),
  };
}
