/** A few letters that members can show beside their names everywhere. */
import type { Org } from "../../../contract/communities/community-records";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Card } from "../../application/ui/settings/settings-card";
import { CommunityTagChip } from "../../people/look/badges";
import { updateOrg } from "../org-api";
import { useOrgDraft } from "../settings/org-draft";
import "./tag-card.css";

/**
 * Matches text that TagField has already put in capitals, so small letters needn't be listed: "MC"
 * and "A1B2" pass, "M" doesn't. Empty text doesn't match either, which is why the form lets it
 * through separately as "no tag".
 */
const TAG = /^[A-Z0-9]{2,4}$/;
const TITLE = "Community tag";

const describe = describeWith("Couldn't save the tag. Try again.");

/**
 * Whoever can't edit gets the same field without onTag, which disables it, and a line that says
 * why.
 */
export function TagCard({ org, canEdit }: { org: Org; canEdit: boolean }) {
  return (
    <Card
      title={TITLE}
      sub="Two to four letters or digits your members can show beside their names everywhere, in your accent colour."
    >
      {canEdit ? (
        <TagForm org={org} />
      ) : (
        <>
          <TagField org={org} tag={org.tag ?? ""} />
          <p className="faint">Only owners and admins can change the tag.</p>
        </>
      )}
    </Card>
  );
}

/**
 * Saving the draft and removing the tag both go through save, so the two send the same kind of
 * request.
 */
function TagForm({ org }: { org: Org }) {
  const engine = useEngine();
  const action = useAction(describe);
  const save = async (tag: string | null) => {
    await updateOrg(engine, org.id, { tag });
    return { tag };
  };
  const draft = useOrgDraft({
    org,
    read: ({ tag }) => ({ tag: tag ?? "" }),
    // Empty text in the field is null in the record. This is the reverse of read, which turns null
    // into "" because the input needs a string.
    save: ({ tag }) => save(tag || null),
    describe,
  });
  const { tag } = draft.value;
  // Saves null at once, whatever is typed in the draft. If the request fails, the error leaves
  // here before draft.follow() is reached, and the banner shows it.
  const remove = async () => {
    await save(null);
    draft.follow();
  };
  return (
    <DraftForm
      draft={draft}
      names={{ tag: TITLE }}
      problem={tag === "" || TAG.test(tag) ? null : "Use 2 to 4 letters or digits."}
      words={{ save: "Save tag" }}
      actions={
        org.tag && (
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy || draft.busy}
            onClick={() => void action.run(remove)}
          >
            Remove tag
          </button>
        )
      }
    >
      <ErrorBanner text={action.error} />
      <TagField org={org} tag={tag} onTag={(next) => draft.change({ tag: next })} />
    </DraftForm>
  );
}

interface TagFieldProps {
  org: Org;
  tag: string;
  /** Without it, it only shows. */
  onTag?: (tag: string) => void;
}

/**
 * What is typed is cleaned before it reaches the draft: "m-c1" becomes "MC1". The chip beside it
 * appears once the text is a whole tag, so a single letter shows none.
 */
function TagField({ org, tag, onTag }: TagFieldProps) {
  return (
    <div className="tag-card-field">
      <input
        className="input"
        aria-label={TITLE}
        placeholder="MC"
        maxLength={4}
        autoComplete="off"
        spellCheck={false}
        disabled={!onTag}
        value={tag}
        onChange={(event) => onTag?.(event.target.value.replace(/[^a-z0-9]/gi, "").toUpperCase())}
      />
      {TAG.test(tag) && <CommunityTagChip tag={{ orgId: org.id, text: tag, color: org.accent }} />}
    </div>
  );
}
