/** The screens that are being shared, as the call's bar tells of them. */
import { ScreenShare } from "lucide-react";
import { updatePreferences } from "../../../application/preferences/prefs";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { menuChoices } from "../../../application/ui/menus/menu";
import { MenuButton } from "../../../application/ui/menus/menu-button";
import type { ScreenShareInfo } from "../../call-state";
import { setShareQuality, watchShare } from "../../screen-shares";
import { SHARE_QUALITY_PRESETS, type ShareQuality } from "../../share-quality";
import { CallParticipantAvatar } from "../call-avatar";
import "./shares.css";

/** How the own screen goes out, and a menu that changes it. */
export function ShareQualityPill() {
  const engine = useEngine();
  // Null while the own screen isn't shared, which hides the pill whatever quality the state still
  // holds.
  const quality = useAppState(({ call }) => (call.screenSharing ? call.shareQuality : null));
  const allowed = useAppState(({ call }) => call.shareQualities);
  const withSound = useAppState(({ call }) => call.shareAudio);
  // Undefined until there are figures for the outgoing picture; the details below then leave that
  // part out.
  const sent = useAppState(({ call }) => call.shareStats?.sent);
  // Stands after all the hooks, since React needs them called in the same order on every render.
  if (!quality) return null;
  // Remembers the choice for the next share and applies it to the running one. The menu's mark
  // follows call.shareQuality, not the click, so it moves when the state does.
  const choose = (chosen: ShareQuality) => {
    updatePreferences({ shareQuality: chosen });
    void setShareQuality(engine, chosen);
  };
  // Missing parts are falsy and get filtered out before joining. With 1280×720 at 15 fps sent and
  // sound on, the text is the preset's label, then "1280×720 15 fps", then "with sound"; without
  // figures or sound, the label stands alone.
  const details = [
    SHARE_QUALITY_PRESETS[quality].label,
    sent && `${sent.width}×${sent.height} ${sent.fps} fps`,
    withSound && "with sound",
  ];
  return (
    <MenuButton
      label="Screen share quality"
      className="shares-pill"
      entries={[{ heading: "Quality" }, menuChoices(allowed, quality, describeQuality, choose)]}
    >
      <ScreenShare size={16} aria-hidden />
      <span className="shares-name">Sharing · {details.filter(Boolean).join(" · ")}</span>
    </MenuButton>
  );
}

/**
 * Names the preset's target, not what is really sent: height 1080 with a frame rate of 30 gives
 * "1080p30" after the label.
 */
function describeQuality(quality: ShareQuality): string {
  const { label, height, frameRate } = SHARE_QUALITY_PRESETS[quality];
  return `${label} · ${height}p${frameRate}`;
}

/**
 * Draws one entry for each share in the call, own ones included, and nothing at all when there are
 * none, so no empty list is announced.
 */
export function CallStreamsList() {
  const shares = useAppState(({ call }) => call.shares);
  if (shares.length === 0) return null;
  return (
    <ul className="shares" aria-label="Screens being shared">
      {shares.map((share) => (
        <li key={share.key}>{share.isLocal ? <OwnStream share={share} /> : <Stream share={share} />}</li>
      ))}
    </ul>
  );
}

/**
 * A plain span rather than a button: the own screen is listed but can't be chosen for watching
 * from here.
 */
function OwnStream({ share }: { share: ScreenShareInfo }) {
  return (
    <span className="shares-pill">
      <StreamName share={share} name="Your screen" />
    </span>
  );
}

/**
 * A toggle: pressing the watched share passes null and stops watching, pressing another passes its
 * key. As call.watching holds a single key, choosing a second screen takes the mark from the
 * first.
 */
function Stream({ share }: { share: ScreenShareInfo }) {
  const engine = useEngine();
  const isWatched = useAppState(({ call }) => call.watching === share.key);
  return (
    <button
      type="button"
      className="shares-pill"
      aria-pressed={isWatched}
      onClick={() => watchShare(engine, isWatched ? null : share.key)}
    >
      <StreamName share={share} name={share.name} />
      {isWatched ? "Watching" : "Watch"}
    </button>
  );
}

/**
 * The shown name and the avatar's name are separate, so the own entry can read "Your screen" while
 * the avatar still gets the person's name.
 */
function StreamName({ share, name }: { share: ScreenShareInfo; name: string }) {
  return (
    <>
      <CallParticipantAvatar userId={share.userId} name={share.name} size={20} />
      <span className="shares-name" dir="auto">
        {name}
      </span>
      <span className="tag live">Live</span>
    </>
  );
}
