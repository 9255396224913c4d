/** How the user looks to others. Pictures are saved at once; everything else is tried on first, and applied together. */
import { type ReactNode, useEffect, useState } from "react";
import { refreshAll } from "../../../application/engine/connection/refresh";
import { AVATAR_EFFECTS } from "../../../application/records/people";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import type { AsyncData } from "../../../application/ui/async-data";
import { ErrorBanner } from "../../../application/ui/forms";
import { lazyDialog } from "../../../application/ui/lazy-dialog";
import { SettingsCard } from "../../../application/ui/setting";
import { ACCENT_PALETTE } from "../../../community/settings/accent";
import { EFFECT_LABELS } from "../../../people/look/look-tables";
import { ParticleEffect } from "../../../people/look/particle-effect";
import { DEFAULT_PROFILE_STYLE } from "../../../people/look/profile-style";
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

const DecorationDialog = lazyDialog(() => import("./decoration-dialog"));
const NameStyleDialog = lazyDialog(() => import("./name-style-dialog"));

interface LookSectionProps {
  own: AsyncData<OwnUser>;
  /** The controls of the profile picture. */
  children: ReactNode;
}

export function LookSection({ own, children }: LookSectionProps) {
  const me = useAppState((state) => state.me);
  const known = useAppState(({ users }) => (me ? users[me.userId] : undefined));
  if (!me) return null;
  const { userId, displayName: name, username, avatarColor: colorIndex } = me;
  const face = { userId, name, colorIndex, photoRev: known?.photoRev ?? null };
  return (
    <Look own={own} who={{ face, media: known?.avatarMedia ?? null, username }}>
      {children}
    </Look>
  );
}

function Look({ own, who, children }: LookSectionProps & { who: Wearer }) {
  const engine = useEngine();
  const saved = useAppState(({ users }) => users[who.face.userId]?.profileStyle) ?? DEFAULT_PROFILE_STYLE;
  const draft = useLookDraft(engine, saved, own.reload);
  const [dialog, setDialog] = useState<"decoration" | "name" | null>(null);
  const hasNameStyles = useServerFeature("name-styles");
  const hasBadges = useServerFeature("shown-badge");
  const hasThemes = useServerFeature("profile-theme");
  const { style, save } = draft;
  const close = () => setDialog(null);

  const update = useProfileDraft()?.update;
  useEffect(() => update?.({ style }), [update, style]);

  const reset = () => {
    draft.reset();
    own.reload();
    void refreshAll(engine);
  };
  return (
    <section className="profile-section" aria-label="Look">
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
      <h2>Look</h2>
      <p className="muted">Preview your style before applying it.</p>
      <ProfileMedia user={own.data} onChanged={own.reload}>
        {children}
      </ProfileMedia>
      <SettingsCard>
        {hasNameStyles && <CommunityTagPicker style={style} save={save} />}
        {hasBadges && own.data && <ShownBadgePicker user={own.data} style={style} save={save} />}
        <DecorationRow who={who} draft={draft} onOpen={() => setDialog("decoration")} />
        {hasNameStyles && (
          <button type="button" className="setting look-row" onClick={() => setDialog("name")}>
            <span className="setting-text">
              <strong>Name style</strong>
              <small>{describeNameStyle(style)}</small>
            </span>
            <span className="look-row-name">
              <StyledName name={who.face.name} style={style} className="ellipsis" hideBadge />
            </span>
          </button>
        )}
        <LookChoices label="Banner effect">
          <LookTile pressed={!style.effect} onPress={() => save({ effect: null })}>
            None
          </LookTile>
          {AVATAR_EFFECTS.map((effect) => (
            <LookTile key={effect} pressed={style.effect === effect} onPress={() => save({ effect })}>
              <span className="look-effect">
                <ParticleEffect effect={effect} />
              </span>
              {EFFECT_LABELS[effect]}
            </LookTile>
          ))}
        </LookChoices>
        {hasThemes ? (
          <ProfileThemeEditor style={style} save={save} />
        ) : (
          <BannerColour accent={style.accent} save={save} />
        )}
      </SettingsCard>
      <LookFoot draft={draft} onReset={reset} />
      {dialog === "decoration" && (
        <DecorationDialog
          who={who}
          style={style}
          onApply={(decoration) => {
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
            save(nameStyle);
            close();
          }}
          onClose={close}
        />
      )}
    </section>
  );
}

interface DecorationRowProps {
  who: Wearer;
  draft: LookDraft;
  onOpen: () => void;
}

function DecorationRow({ who, draft: { style }, onOpen }: DecorationRowProps) {
  const name = useDecorationName(style.decoration);
  return (
    <button type="button" className="setting look-row" onClick={onOpen}>
      <span className="setting-text">
        <strong>Avatar decoration</strong>
        <small dir="auto">{name}</small>
      </span>
      <WearerAvatar who={who} style={style} size={36} />
    </button>
  );
}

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

/** Stays in sight while something waits to be applied. */
function LookFoot({ draft, onReset }: { draft: LookDraft; onReset: () => void }) {
  const { dirty, busy, error, undo, apply } = draft;
  const disabled = busy || !dirty;
  return (
    <div className={dirty ? "look-foot dirty" : "look-foot"}>
      <ErrorBanner text={error} />
      <div className="profile-foot">
        <span className="look-foot-status" role="status">
          {dirty && "Unsaved look preview"}
        </span>
        <button type="button" className="button secondary small" disabled={disabled} onClick={undo}>
          Undo look change
        </button>
        <button type="button" className="button secondary small" disabled={disabled} onClick={onReset}>
          Reset look
        </button>
        <button type="button" className="button small" disabled={disabled} onClick={apply}>
          {busy ? "Applying…" : "Apply look"}
        </button>
      </div>
    </div>
  );
}
