/*
 * Draws the card that others would see, from three sources: the shared draft, the loaded user and
 * the app's own state. A change in the draft redraws it at once, without a request.
 */
import { DEFAULT_PROFILE_STYLE } from "../../../contract/people/profile-style";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { LevelRing } from "../../people/look/level-ring";
import type { OwnUser } from "../../people/own-user";
import { ProfilePins } from "../../people/profile/profile-pins";
import { LookCard } from "./look/look-card";
import { useProfileDraft } from "./profile-draft";
import "./profile-preview.css";

/** What isn't typed or picked yet shows as it is saved. */
export function ProfilePreview({ user }: { user: OwnUser | null }) {
  const me = useAppState((state) => state.me);
  // Photo and avatar media come from the shared list of users, which may not hold this user yet.
  const known = useAppState(({ users }) => (me ? users[me.userId] : undefined));
  const draft = useProfileDraft()?.draft;
  const hasLevels = useServerFeature("points");
  // Has to stay below the hooks, which must run in the same order on each render.
  if (!me) return null;
  const level = user?.level ?? null;
  const pronouns = draft?.pronouns.trim();
  // A display name of spaces alone is trimmed to nothing and falls back to the saved one.
  const person = {
    id: me.userId,
    displayName: draft?.displayName.trim() || me.displayName,
    avatarColor: me.avatarColor,
    photoRev: known?.photoRev ?? null,
    avatarMedia: known?.avatarMedia,
    profileBanner: me.profileBanner ?? null,
  };
  return (
    <aside className="profile-preview" aria-label="Preview">
      <h2>
        <span className="profile-preview-live" aria-hidden />
        Live preview
      </h2>
      <LookCard
        person={person}
        style={draft?.style ?? user?.profileStyle ?? DEFAULT_PROFILE_STYLE}
        mark={hasLevels && level !== null && <LevelRing level={level} size={22} />}
        handle={`@${draft?.username.trim() || me.username}${pronouns ? ` · ${pronouns}` : ""}`}
        aboutMe={draft?.aboutMe ?? ""}
      >
        <ProfilePins pins={user?.pins ?? []} />
      </LookCard>
      <p className="field-hint">A preview of how you’ll appear to others.</p>
    </aside>
  );
}
