/** The links of a community: the one that leads into it, and those that it shows on its profile. */
import { Copy } from "lucide-react";
import { useId } from "react";
import type { OrgLink } from "../../../contract/communities/community-records";
import {
  COMMUNITY_SETTINGS_LIMITS,
  validateInviteSlug,
  validateProfileLink,
} from "../../../contract/communities/community-settings-rules";
import { buildInviteLink } from "../../application/navigation/links";
import { useEngine } from "../../application/state/engine-context";
import { copyAndTell } from "../../application/ui/clipboard";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { AddButton } from "../../application/ui/forms/add-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { Card } from "../../application/ui/settings/settings-card";
import { saveCommunitySettings } from "../org-api";
import { type CommunitySettingsProps, communitySettings, useSettingsDraft } from "./settings-draft";
import { slugUnlockText } from "./slug-unlock-text";
import "./links-section.css";

/**
 * Both cards read the same loaded settings but hold separate drafts, and each draft writes back
 * just its own field. Saving the invite link therefore sends nothing of half-edited profile links.
 */
export function CommunityLinksSection({ orgId }: { orgId: string }) {
  return (
    <Loaded from={useServedData(communitySettings, orgId)}>
      {(settings) => (
        <>
          <InviteLinkCard orgId={orgId} settings={settings} />
          <ProfileLinksCard orgId={orgId} settings={settings} />
        </>
      )}
    </Loaded>
  );
}

const INVITE_LINK = "Custom invite link";

/**
 * The link can change in two ways: by saving the draft, or by Remove, which saves at once. Remove
 * is disabled while either of them is under way, so the two can't cross.
 */
function InviteLinkCard({ orgId, settings }: CommunitySettingsProps) {
  const engine = useEngine();
  const action = useAction();
  const id = useId();
  // What is stored and what is typed are kept apart. Copy and Remove go by the stored slug, so an
  // unsaved text is never copied as if it already led somewhere.
  const { inviteSlug: stored, memberCount, inviteSlugMinMembers } = settings;
  // Reaching the minimum is enough: with 50 needed, 49 members are locked out and 50 are not. If
  // the community has shrunk since it got its link, the field stays enabled, so that the stored
  // link can still be cleared.
  const isLocked = memberCount < inviteSlugMinMembers;
  // An absent slug is null in the settings and "" in the field. On the way back " Our-Club "
  // becomes "our-club", and a text of nothing but spaces becomes null through the ||, which takes
  // the link away.
  const draft = useSettingsDraft(
    { orgId, settings },
    ({ inviteSlug }) => ({ slug: inviteSlug ?? "" }),
    ({ slug }) => ({ inviteSlug: slug.trim().toLowerCase() || null }),
  );
  const { slug } = draft.value;
  // A broken rule comes first, with its sentence. Otherwise a locked community gets an empty
  // string for any text that isn't blank: a problem without words, as the card's subtitle already
  // gives the reason. A blank text gives null even when locked, because taking a link away needs
  // no minimum.
  const problem = validateInviteSlug(slug) ?? (isLocked && slug.trim() !== "" ? "" : null);
  // Goes past the draft, so the draft has to be told afterwards to follow what is stored. If the
  // save fails, the await throws before that line, and the failure goes to the action, whose error
  // the banner shows.
  const remove = async () => {
    await saveCommunitySettings(engine, orgId, { inviteSlug: null });
    draft.follow();
  };
  return (
    <Card
      title={INVITE_LINK}
      sub={
        isLocked
          ? slugUnlockText(memberCount, inviteSlugMinMembers)
          : "A link of the community's own that never expires. Anyone who has it can join."
      }
    >
      <DraftForm
        draft={draft}
        names={{ slug: INVITE_LINK }}
        problem={problem}
        words={{ save: "Save link" }}
        actions={
          stored && (
            <button
              type="button"
              className="button secondary small"
              disabled={action.busy || draft.busy}
              onClick={() => void action.run(remove)}
            >
              Remove
            </button>
          )
        }
      >
        <ErrorBanner text={action.error} />
        <div className="links-section-own" dir="ltr">
          <label htmlFor={id}>{buildInviteLink("")}</label>
          <input
            id={id}
            className="input"
            aria-label={INVITE_LINK}
            placeholder="our-community"
            maxLength={COMMUNITY_SETTINGS_LIMITS.slugMax}
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
            disabled={isLocked && !stored}
            value={slug}
            onChange={(event) => draft.change({ slug: event.target.value })}
          />
          {stored && (
            <button
              type="button"
              className="icon-button"
              aria-label="Copy the link"
              onClick={() => void copyAndTell(engine, buildInviteLink(stored), "Link copied.")}
            >
              <Copy size={18} aria-hidden />
            </button>
          )}
        </div>
      </DraftForm>
    </Card>
  );
}

/**
 * The draft's value is the whole list, so adding, editing or removing a link changes nothing
 * outside until "Save links". Names and addresses are trimmed then and not while typing, which
 * would swallow the space between two words.
 */
function ProfileLinksCard(props: CommunitySettingsProps) {
  const draft = useSettingsDraft(
    props,
    ({ links }) => ({ links }),
    ({ links }) => ({ links: links.map(({ label, url }) => ({ label: label.trim(), url: url.trim() })) }),
  );
  const { links } = draft.value;
  // Links carry no id and two of them can be equal, such as two rows just added, so a key can't be
  // made from their content. Keys are matched to links by place.
  const keys = useRowKeys(links);
  // The list is replaced and never altered in place. The copy also turns a readonly list into the
  // plain array that the draft holds.
  const change = (next: readonly OrgLink[]) => draft.change({ links: [...next] });
  // One bad link holds back the whole list, as it is saved in one piece. The empty string gives
  // the form no sentence of its own, because LinkRow shows it under the link concerned. Rows still
  // empty are checked here too, though LinkRow stays silent about them.
  const isHeld = links.some((link) => validateProfileLink(link) !== null);
  return (
    <Card title="Links" sub="Up to 5 links on the community's profile: a website, socials, a store.">
      <DraftForm
        draft={draft}
        names={{ links: "Links" }}
        problem={isHeld ? "" : null}
        words={{ save: "Save links" }}
      >
        {links.map((link, place) => (
          <LinkRow
            key={keys[place]}
            number={place + 1}
            link={link}
            onLink={(next) => change(links.with(place, next))}
            onRemove={() => change(links.toSpliced(place, 1))}
          />
        ))}
        {links.length < COMMUNITY_SETTINGS_LIMITS.links && (
          <AddButton label="Add link" onClick={() => change([...links, { label: "", url: "" }])} />
        )}
      </DraftForm>
    </Card>
  );
}

/**
 * onLink takes the complete link, not the field that changed, so the parent can put it in its
 * place without merging.
 */
interface LinkRowProps {
  number: number;
  link: OrgLink;
  onLink: (link: OrgLink) => void;
  onRemove: () => void;
}

/**
 * Keeps no state: a keystroke goes up through onLink into the draft and returns as the link prop.
 * The other field is carried along by the spread.
 */
function LinkRow({ number, link, onLink, onRemove }: LinkRowProps) {
  const { label, url } = link;
  // A row just added isn't scolded before anything is typed. Nothing is trimmed here, so a single
  // space already counts as typed and brings the rule into play.
  const isEmpty = label === "" && url === "";
  const problem = isEmpty ? null : validateProfileLink(link);
  return (
    <div className="links-section-row">
      <input
        className="input"
        dir="auto"
        aria-label={`Link ${number} name`}
        placeholder="Website"
        maxLength={COMMUNITY_SETTINGS_LIMITS.linkLabel}
        value={label}
        onChange={(event) => onLink({ ...link, label: event.target.value })}
      />
      <input
        className="input"
        type="url"
        dir="ltr"
        aria-label={`Link ${number} address`}
        placeholder="https://"
        maxLength={COMMUNITY_SETTINGS_LIMITS.linkUrl}
        value={url}
        onChange={(event) => onLink({ ...link, url: event.target.value })}
      />
      <RemoveButton label={`Remove link ${number}`} onClick={onRemove} />
      {problem && (
        <p className="field-hint" role="status">
          {problem}
        </p>
      )}
    </div>
  );
}
