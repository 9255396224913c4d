/** Who may reach the user, and who sees what of them. */
import { useAppState } from "../../application/state/engine-context";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { AuthorisedAppsCard } from "../../bots/sign-in-apps/authorised-apps-card";
import { BlockedPeopleCard } from "./blocked-people-card";
import { DataPlaceCard } from "./data-place-card";
import { LeaveManyCard } from "./leave-many-card";
import { MessagingPrivacyCard } from "./messaging-privacy-card";
import { ProfileVisibilityCard } from "./profile-visibility-card";
import { SignOutCard } from "./sign-out-card";
import "./privacy-page.css";

/**
 * The cards take no props, so they can be reordered here freely; their order is the order on the
 * page. `MessagingPrivacyCard` may draw nothing at all, depending on the server's features.
 */
export default function PrivacyPage({ title }: { title: string }) {
  // Selects just the fingerprint rather than all of `me`. While `me` is missing this is undefined,
  // which React draws as an empty `code` element, so the card itself stays in place.
  const fingerprint = useAppState(({ me }) => me?.deviceFingerprint);
  return (
    <PageFrame title={title}>
      <Card
        title="This computer's device key"
        sub="What another device shows when it approves this computer."
      >
        <code className="privacy-fingerprint">{fingerprint}</code>
      </Card>
      <MessagingPrivacyCard />
      <LeaveManyCard />
      <ProfileVisibilityCard />
      <BlockedPeopleCard />
      <AuthorisedAppsCard />
      <DataPlaceCard />
      <SignOutCard />
    </PageFrame>
  );
}
