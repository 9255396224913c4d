/** The user's own profile: how they look to others, and what they tell about themselves. */
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { fetchOwnUser } from "../../people/own-user";
import { CommunityProfileSection } from "./community-profile-section";
import { DetailsCard } from "./details-card";
import { FederationAddressCard } from "./federation-address-card";
import { LinkedAccountsSection } from "./linked-accounts-section";
import { LookSection } from "./look/look-section";
import { PictureControls } from "./look/picture-controls";
import { ProfileDraftProvider } from "./profile-draft";
import { ProfilePreview } from "./profile-preview";

/**
 * The provider has to sit above `MyProfile`, because the preview and the cards are apart in the
 * tree and share the draft only through it.
 */
export default function ProfilePage({ title }: { title: string }) {
  return (
    <ProfileDraftProvider>
      <MyProfile title={title} />
    </ProfileDraftProvider>
  );
}

/**
 * Loads the user's record once and hands the same `own` to the look and details cards, and its
 * data to the preview, so that they don't work from different records.
 */
function MyProfile({ title }: { title: string }) {
  const engine = useEngine();
  // Rises when the account changes, also from another device, and so causes the fetch below to run
  // again.
  const revision = useAppState((state) => state.accountRev);
  const hasMedia = useServerFeature("profile-media");
  const own = useOnlineData(() => fetchOwnUser(engine), [engine, revision]);
  // The picture controls are there either way: without `profile-media` they stand in a plain card,
  // as there is no look to edit around them.
  return (
    <PageFrame
      eyebrow="MAKE IT YOURS"
      title={title}
      lead="A little more you, everywhere you show up."
      aside={<ProfilePreview user={own.data} />}
    >
      {hasMedia ? (
        <LookSection own={own}>
          <PictureControls />
        </LookSection>
      ) : (
        <Card>
          <PictureControls />
        </Card>
      )}
      <FederationAddressCard />
      <DetailsCard own={own} />
      <CommunityProfileSection />
      <LinkedAccountsSection />
    </PageFrame>
  );
}
