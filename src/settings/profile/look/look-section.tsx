/** How the user looks to others. Pictures are saved at once; everything else is tried on first, and applied together. */
import { type ReactNode, useEffect, useState } from "react";
import { AVATAR_EFFECTS } from "../../../../contract/people/collectible-records";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { DEFAULT_PROFILE_STYLE } from "../../../../contract/people/profile-style";
import { refreshOwnUser } from "../../../application/engine/connection/own-user";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import type { AsyncData } from "../../../application/ui/data/async-data";
import { lazyDialog } from "../../../application/ui/dialogs/lazy-dialog";
import { PageSection } from "../../../application/ui/settings/page-frame";
import { SaveBar } from "../../../application/ui/settings/save-bar";
import { ButtonSetting } from "../../../application/ui/settings/setting";
import { Card } from "../../../application/ui/settings/settings-card";
import { ACCENT_PALETTE } from "../../../community/look/accent";
import { EFFECT_LABELS } from "../../../people/look/look-tables";
import { ParticleEffect } from "../../../people/look/particle-effect";
import { StyledName } from "../../../people/look/user-name";
import type { OwnUser } from "../../../people/own-user";
import { CollectiblesEntryCard } from "../collectibles/collectibles-entry-card";
import { useProfileDraft } from "../profile-draft";
import { CommunityTagPicker, ShownBadgePicker } from "../shown-marks";
import { LookChoices, LookTile } from "./look-choices";
import { type LookDraft, useLookDraft } from "./look-draft";
import { type Wearer, WearerAvatar } from "./look-samples";
import { describeNameStyle } from "./name-style";
import { ProfileMedia } from "./profile-media";
import { ProfileThemeEditor } from "./profile-theme-editor";
import { useDecorationName } from "./use-decoration-name";
import "./look-section.css";

/**
 * Both dialogs are imported dynamically, so their code isn't part of the section's own chunk.
 */
const DecorationDialog = lazyDialog(() => import("./decoration-dialog"));
const NameStyleDialog = lazyDialog(() => import("./name-style-dialog"));

const WORDS = {
  unsaved: "Unsaved look preview",
  discard: "Reset look",
  save: "Apply look",
  saving: "Applying…",
};

interface LookSectionProps {
  own: AsyncData<OwnUser>;
  /** The controls of the profile picture. */
  children: ReactNode;
}

/**
 * Gathers who the wearer is from the app's state and leaves the rest to `Look`. The split lets
 * `Look` and its hooks count on a signed-in user.
 */
export function LookSection({ own, children }: LookSectionProps) {
  const me = useAppState((state) => state.me);
  // The user may not be in the table of known people yet. Photo and moving avatar then become
  // null, and the avatar is drawn without them.
  const known = useAppState(({ users }) => (me ? users[me.userId] : undefined));
  // Must stay below both hooks, as React needs the same hooks to run on every render, signed in or
  // not.
  if (!me) return null;
  const { userId, displayName: name, username, avatarColor: colorIndex } = me;
  const face = { userId, name, colorIndex, photoRev: known?.photoRev ?? null };
  return (
    <Look own={own} who={{ face, media: known?.avatarMedia ?? null, username }}>
      {children}
    </Look>
  );
}

/**
 * Holds the one draft that every control in the section writes to. The rows and dialogs get the
 * draft's style rather than the saved one, so choices made one after another are seen together
 * before anything is applied.
 */
function Look({ own, who, children }: LookSectionProps & { who: Wearer }) {
  const engine = useEngine();
  // Read from the app's state, so a newly saved look comes in by itself, and the draft's changes
  // are laid over it again. Someone without a stored style starts from the default.
  const saved = useAppState(({ users }) => users[who.face.userId]?.profileStyle) ?? DEFAULT_PROFILE_STYLE;
  // The third argument runs after a successful save and fetches the user's own record anew, which
  // the media, badge and entry cards draw from.
  const draft = useLookDraft(engine, saved, own.reload);
  // One value for both dialogs means that they can't be open at the same time.
  const [dialog, setDialog] = useState<"decoration" | "name" | null>(null);
  // What the server offers decides which rows appear. Name styles also govern the community tag;
  // the badge picker additionally needs the user's own record to be loaded; and the theme editor
  // takes the place of the plain choice of banner colour.
  const hasNameStyles = useServerFeature("name-styles");
  const hasBadges = useServerFeature("shown-badge");
  const hasThemes = useServerFeature("profile-theme");
  const { style, save } = draft;
  const close = () => setDialog(null);

  // There may be no surrounding profile draft, in which case the effect below does nothing.
  const update = useProfileDraft()?.update;
  // Passes the look on to the wider profile draft whenever it changes. This relies on
  // `useLookDraft` keeping the same style object between changes; with a new one on each render,
  // the effect would run every time.
  useEffect(() => update?.({ style }), [update, style]);

  // Discarding does more than empty the draft. After a conflict with another device the user is
  // told to reset in order to load the newer look, so both the own record and the app's copy are
  // asked for again.
  const reset = () => {
    draft.reset();
    own.reload();
    // Not awaited: the draft is already cleared, and the refreshed look shows up through the state
    // when it arrives.
    void refreshOwnUser(engine);
  };
  return (
    <>
      <CollectiblesEntryCard user={own.data} />
      <div className="look-invitation">
        <WearerAvatar who={who} style={style} size={48} />
        <span className="two-lines">
          <strong>Make your profile feel like you</strong>
          <small>Find a frame that fits your personality.</small>
        </span>
        <button type="button" className="button secondary small" onClick={() => setDialog("decoration")}>
          Browse frames
        </button>
      </div>
      <PageSection title="Look" text="Preview your style before applying it.">
        <ProfileMedia user={own.data} onChanged={own.reload}>
          {children}
        </ProfileMedia>
        <Card>
          {hasNameStyles && <CommunityTagPicker style={style} save={save} />}
          {hasBadges && own.data && <ShownBadgePicker user={own.data} style={style} save={save} />}
          <DecorationRow who={who} draft={draft} onOpen={() => setDialog("decoration")} />
          {hasNameStyles && <NameStyleRow who={who} style={style} onOpen={() => setDialog("name")} />}
          <BannerEffects effect={style.effect} save={save} />
          {hasThemes ? (
            <ProfileThemeEditor style={style} save={save} />
          ) : (
            <BannerColour accent={style.accent} save={save} />
          )}
        </Card>
        <SaveBar
          words={WORDS}
          isDirty={draft.dirty}
          busy={draft.busy}
          error={draft.error}
          onSave={draft.apply}
          onDiscard={reset}
        >
          <button
            type="button"
            className="button secondary small"
            disabled={draft.busy || !draft.dirty}
            onClick={draft.undo}
          >
            Undo look change
          </button>
        </SaveBar>
      </PageSection>
      {dialog === "decoration" && (
        <DecorationDialog
          who={who}
          style={style}
          onApply={(decoration) => {
            // Goes into the draft only, and nothing is sent until the save bar is used. The
            // dialog's own Apply compares with the draft's decoration, which may already differ
            // from the saved one.
            save({ decoration });
            close();
          }}
          onClose={close}
        />
      )}
      {dialog === "name" && (
        <NameStyleDialog
          who={who}
          style={style}
          onApply={(nameStyle) => {
            // The font, colours and effect of a name arrive as one patch and so make one step: a
            // single undo takes them all back.
            save(nameStyle);
            close();
          }}
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * The row gets the draft instead of a finished style, but uses nothing of it except the style.
 */
interface DecorationRowProps {
  who: Wearer;
  draft: LookDraft;
  onOpen: () => void;
}

/**
 * Shows the draft's decoration, both on the small avatar and by name in the hint, so the row
 * follows a choice before it is applied.
 */
function DecorationRow({ who, draft: { style }, onOpen }: DecorationRowProps) {
  const name = useDecorationName(style.decoration);
  return (
    <ButtonSetting title="Avatar decoration" hint={name} onClick={onOpen}>
      <WearerAvatar who={who} style={style} size={36} />
    </ButtonSetting>
  );
}

interface NameStyleRowProps {
  who: Wearer;
  style: ProfileStyle;
  onOpen: () => void;
}

/**
 * The badge is hidden in the sample, because this row is about the lettering of the name.
 */
function NameStyleRow({ who, style, onOpen }: NameStyleRowProps) {
  return (
    <ButtonSetting title="Name style" hint={describeNameStyle(style)} onClick={onOpen}>
      <span className="look-row-name">
        <StyledName name={who.face.name} style={style} className="ellipsis" hideBadge />
      </span>
    </ButtonSetting>
  );
}

/**
 * `worn` is what the draft has now, renamed so that it doesn't collide with the `effect` of the
 * loop. "None" saves null, which counts as a change and can take off an effect that is already
 * saved; leaving the field out of the patch would keep that effect.
 */
function BannerEffects({ effect: worn, save }: Pick<ProfileStyle, "effect"> & Pick<LookDraft, "save">) {
  return (
    <LookChoices label="Banner effect">
      <LookTile pressed={!worn} onPress={() => save({ effect: null })}>
        None
      </LookTile>
      {AVATAR_EFFECTS.map((effect) => (
        <LookTile key={effect} pressed={worn === effect} onPress={() => save({ effect })}>
          <span className="look-effect">
            <ParticleEffect effect={effect} />
          </span>
          {EFFECT_LABELS[effect]}
        </LookTile>
      ))}
    </LookChoices>
  );
}

/**
 * The accent is stored as the colour itself, so a tile is pressed only if the value equals one
 * from the palette. With a colour from elsewhere no tile is pressed, not even the first, which
 * stands for null. The swatches hold no words and therefore need the colour's name as their title.
 */
function BannerColour({ accent, save }: { accent: string | null; save: LookDraft["save"] }) {
  return (
    <LookChoices label="Banner colour">
      <LookTile pressed={!accent} onPress={() => save({ accent: null })}>
        Your avatar's colour
      </LookTile>
      {ACCENT_PALETTE.map(({ name, color }) => (
        <LookTile key={color} pressed={accent === color} title={name} onPress={() => save({ accent: color })}>
          <span className="look-swatch round" style={{ background: color }} />
        </LookTile>
      ))}
    </LookChoices>
  );
}
