/** The user's own profile: how they look to others, and what they tell about themselves. */

import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/online-data";
import { SettingsCard } from "../../application/ui/setting";
import { fetchOwnUser } from "../../people/own-user";
import { CommunityProfileSection } from "./community-profile-section";
import { DetailsCard } from "./details-card";
import { FederationAddressCard } from "./federation-address-card";
import { LinkedAccountsSection } from "./linked-accounts-section";
import { LookSection } from "./look/look-section";
import { PictureControls } from "./look/picture-controls";
import { ProfileDraftProvider } from "./profile-draft";
import { ProfilePreview } from "./profile-preview";
import "./profile-page.css";

export default function ProfilePage() {
  return (
    <ProfileDraftProvider>
      <MyProfile />
    </ProfileDraftProvider>
  );
}

function MyProfile() {
  const engine = useEngine();
  const revision = useAppState((state) => state.profilesRev);
  const hasMedia = useServerFeature("profile-media");
  const own = useOnlineData(() => fetchOwnUser(engine), [engine, revision]);
  return (
    <div className="profile-page">
      <header>
        <small>MAKE IT YOURS</small>
        <h1>My Profile</h1>
        <p className="muted">A little more you, everywhere you show up.</p>
      </header>
      <div className="settings-column">
        {hasMedia ? (
          <LookSection own={own}>
            <PictureControls />
          </LookSection>
        ) : (
          <SettingsCard>
            <PictureControls />
          </SettingsCard>
        )}
        <FederationAddressCard />
        <DetailsCard own={own} />
        <CommunityProfileSection />
        <LinkedAccountsSection />
      </div>
      <ProfilePreview user={own.data} />
    </div>
  );
}
