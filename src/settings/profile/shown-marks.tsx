/** Which of the marks that somebody may wear stands beside their name. */
import type { ProfileStyle } from "../../../contract/people/people-records";
import { shallowEqual, useAppState } from "../../application/state/engine-context";
import { CommunityTagChip, IdentityGlyph } from "../../people/look/badges";
import { chooseNameBadge, NAME_BADGE_LABELS, type NameBadge } from "../../people/look/look-tables";
import type { OwnUser } from "../../people/own-user";
import { LookChoices, LookTile } from "./look/look-choices";

/**
 * Both pickers hold no state of their own: `style` says which tile is pressed, and a press hands
 * `save` the one field that changes.
 */
interface PickerProps {
  style: ProfileStyle;
  save: (patch: Partial<ProfileStyle>) => void;
}

/**
 * Offers the tags of the user's communities, of which one or none can be worn.
 */
export function CommunityTagPicker({ style, save }: PickerProps) {
  // The filter makes a new array each time; `shallowEqual` compares the entries, so that unrelated
  // changes of the state don't render this again. Communities with an empty tag are left out as
  // well.
  const orgs = useAppState((state) => state.orgs.filter(({ tag }) => tag), shallowEqual);
  if (orgs.length === 0) {
    return (
      <LookChoices
        label="Community tag"
        note="None of your communities has a tag yet. Owners and admins add one in Community settings › Profile."
      />
    );
  }
  // The choice is stored as the community's id, not as the text of its tag. Null stands for no
  // tag.
  return (
    <LookChoices label="Community tag" note="Shown beside your name in messages and member lists.">
      <LookTile pressed={!style.tagOrgId} onPress={() => save({ tagOrgId: null })}>
        None
      </LookTile>
      {orgs.map(({ id, name, tag, accent }) => (
        <LookTile key={id} pressed={style.tagOrgId === id} onPress={() => save({ tagOrgId: id })}>
          <CommunityTagChip tag={{ orgId: id, text: tag ?? "", color: accent ?? null }} />
          <span className="look-tile-name" dir="auto">
            {name}
          </span>
        </LookTile>
      ))}
    </LookChoices>
  );
}

/**
 * Gathers the badges from two places in the record: a list of names, and a separate mark for
 * artists. The order here is the order of the tiles. Other names in the list aren't offered.
 */
function heldBadges({ badges, decorationArtist }: OwnUser): NameBadge[] {
  const held: NameBadge[] = [];
  if (badges.includes("bug-hunter")) held.push("bug-hunter");
  if (decorationArtist) held.push("artist");
  return held;
}

/**
 * Lets the user choose which of the badges they hold stands beside their name.
 */
export function ShownBadgePicker({ user, style, save }: PickerProps & { user: OwnUser }) {
  const held = heldBadges(user);
  // Without a badge there is nothing to choose, so a note explains how the picker fills.
  if (held.length === 0) {
    return (
      <LookChoices
        label="Badge"
        note="You hold no badge yet. The Bug Hunter and Artist badges show up here once you've earned them."
      />
    );
  }
  // None is pressed whenever `chooseNameBadge` finds no badge for the saved value, so it also
  // covers a user who has never chosen. Pressing it saves the word "none", where the tag picker
  // saves null.
  return (
    <LookChoices
      label="Badge"
      note="This one shows next to your name in chat and the member list. Your profile card shows all of them."
    >
      <LookTile pressed={!chooseNameBadge(style.shownBadge)} onPress={() => save({ shownBadge: "none" })}>
        None
      </LookTile>
      {held.map((badge) => (
        <LookTile
          key={badge}
          pressed={style.shownBadge === badge}
          onPress={() => save({ shownBadge: badge })}
        >
          <span className={`look-glyph name-badge-${badge}`}>
            <IdentityGlyph kind={badge} />
          </span>
          {NAME_BADGE_LABELS[badge]}
        </LookTile>
      ))}
    </LookChoices>
  );
}
