/** Who may reach the user, and who sees what of them. */
import { useAppState } from "../../application/state/engine-context";
import { BlockedPeopleCard } from "./blocked-people-card";
import { MessagingPrivacyCard } from "./messaging-privacy-card";
import { ProfileVisibilityCard } from "./profile-visibility-card";
import "./privacy-page.css";

export default function PrivacyPage() {
  const fingerprint = useAppState(({ me }) => me?.deviceFingerprint);
  return (
    <div className="settings-column">
      <h1>Privacy & security</h1>
      <MessagingPrivacyCard />
      <ProfileVisibilityCard />
      <BlockedPeopleCard />
      <h2>This browser's device key</h2>
      <p className="muted">What your other device showed when it approved this browser.</p>
      <code className="privacy-fingerprint">{fingerprint}</code>
    </div>
  );
}
