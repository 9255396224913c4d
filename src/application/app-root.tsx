import { LandingLayout } from "./sign-in/landing-layout";
import { MascotArt } from "./mascot-art";

export function AppRoot() {
  return (
    <LandingLayout>
      <MascotArt pose="hello" />
    </LandingLayout>
  );
}
