/** The screens by the section of the address. Each loads when it is first shown. */
import type { ScreenProps, ScreenSection } from "../application/navigation/screens";
import type { ProfileRequest } from "../application/navigation/shell-dialogs";
import { failedDialog, lazyDialog } from "../application/ui/dialogs/lazy-dialog";
import { type LazyPiece, lazyPiece } from "../application/ui/lazy-piece";
import { PAGE } from "./page";

export const SCREENS: Readonly<Record<ScreenSection, LazyPiece<ScreenProps>>> = {
  activity: lazyPiece<ScreenProps>(() => import("./activity/activity-view"), PAGE),
  discover: lazyPiece<ScreenProps>(() => import("../discovery/discover/discover-view"), PAGE),
  friends: lazyPiece<ScreenProps>(() => import("../people/friends/friends-view"), PAGE),
  settings: lazyPiece<ScreenProps>(() => import("../settings/settings-view"), PAGE),
  workspace: lazyPiece<ScreenProps>(() => import("../settings/community-settings"), PAGE),
  lobby: lazyPiece<ScreenProps>(() => import("../discovery/lobby/lobby-page"), PAGE),
  later: lazyPiece<ScreenProps>(() => import("./later/later-view"), PAGE),
};

/** Opens with what stands in it: the focus begins there, and not at the button that closes it. */
export const SettingsFrame = lazyDialog(async () => {
  const [frame] = await Promise.all([
    import("./frame/settings-frame"),
    SCREENS.settings.preload(),
    SCREENS.workspace.preload(),
  ]);
  return { default: frame.SettingsFrame };
});

export const ConsentPage = lazyPiece(() => import("../bots/sign-in-apps/consent-page"), PAGE);

export const ProfileCard = lazyDialog<{ request: ProfileRequest; onClose: () => void }>(
  () => import("../people/profile/profile-card"),
);

/** When it can't be loaded, closing what says so ends the call. Whoever is called writes on. */
export const CallOverlay = lazyPiece<{ onClose: () => void }>(() => import("../calls/ui/call-overlay"), {
  failed: failedDialog,
});

/** The overlay above says when the call's screens can't be loaded. */
export const SidebarCallPanel = lazyPiece(() => import("../calls/ui/sidebar-call-panel"), {
  failed: () => null,
});
