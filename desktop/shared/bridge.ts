/**
 * The records that cross between host and page, and the one object through which the page reaches the host.
 * Types only: the host checks every value that arrives.
 */

export interface BuildInfo {
  version: string;
  commit: string;
  /** Build time, ISO 8601 in UTC. */
  timestamp: string;
  channel: string;
  /** "direct" and "private-direct" builds update themselves; every other value turns updates off. */
  distribution: string;
  updateLab: boolean;
}

export interface DesktopPreferences {
  performance: "auto" | "balanced" | "economy";
  cacheMB: 128 | 256 | 512;
  hardwareAcceleration: boolean;
  closeToTray: boolean;
  startAtLogin: boolean;
  notifications: boolean;
  updateMode: "automatic" | "ask" | "manual";
  channel: "stable" | "beta" | "canary";
}

export interface PerformanceProfile {
  mode: "economy" | "balanced";
  ramGB: number;
  logicalCpus: number;
  reducedEffects: boolean;
  hardwareAcceleration: boolean;
}

export type Capability = "microphone" | "camera" | "speakers";

/** Remembered device answers; an absent capability is asked for when it is needed. */
export type DevicePermissions = Partial<Record<Capability, boolean>>;

export interface UpdateState {
  status: "disabled" | "idle" | "checking" | "available" | "downloading" | "downloaded" | "error";
  message?: string;
  version?: string;
  percent?: number;
}

export type UpdateAction = "check" | "download" | "install";

export interface DesktopState {
  isolatedTest: boolean;
  permissions: DevicePermissions;
  browserHandoff: boolean;
  protocolRegistered: boolean;
  systemLanguages: string[];
  preferences: DesktopPreferences;
  profile: PerformanceProfile;
  build: BuildInfo;
  update: UpdateState;
  busy: boolean;
  cacheBytes: number;
  /** Preferences that this computer has nothing for, such as a tray. */
  withoutEffect: (keyof DesktopPreferences)[];
  /** There only when no keyring of the system protects the session: its key lies in a file beside it. */
  keyInFile?: true;
}

export interface SessionTokens {
  accessToken: string;
  /** Milliseconds since the epoch, like the refresh token's. */
  accessTokenExpiresAt: number;
  refreshToken: string;
  refreshTokenExpiresAt: number;
  sessionId: string;
}

export interface DesktopNotice {
  title: string;
  body: string;
  /** A new notice replaces a live one with the same tag. */
  tag: string;
  /** The app page that a click opens; null only brings the window forward. */
  href: string | null;
  /** Names the account that it is for, to the page. */
  account?: string;
  silent?: boolean;
}

export interface CaptureSource {
  id: string;
  name: string;
  /** PNG data URL. */
  thumbnail: string;
  /** Empty for a window. */
  displayId: string;
}

export interface SocialFlow {
  id: string;
  url: string;
  expiresAt: number;
  verifier?: string;
  mode?: "login" | "link";
  browserHandoff?: boolean;
}

export interface SocialReceipt {
  id: string;
  receipt: string;
}

export interface ResumableSocialFlow extends SocialReceipt {
  verifier: string;
}

export interface DiscordAuthorization {
  code: string;
  state: string;
  guildId: string | null;
}

type Unsubscribe = () => void;

export interface VantroDesktop {
  state(): Promise<DesktopState>;
  preferences(patch: Partial<DesktopPreferences>): Promise<DesktopState>;
  clearTemporaryCache(): Promise<void>;
  openExternal(url: string): Promise<void>;
  update(action: UpdateAction): Promise<void>;
  setBusy(busy: boolean): Promise<void>;
  sealSession(tokens: SessionTokens): Promise<string>;
  openSession(sealed: string): Promise<SessionTokens>;
  notify(notice: DesktopNotice): Promise<void>;
  socialAuthorize(flow: SocialFlow): Promise<SocialReceipt>;
  cancelSocial(id: string): Promise<void>;
  resumeSocial(): Promise<ResumableSocialFlow | null>;
  finishSocial(id: string): Promise<void>;
  onSocialReturn(callback: () => void): Unsubscribe;
  discordAuthorize(url: string): Promise<DiscordAuthorization>;
  cancelDiscord(): Promise<void>;
  resetPermissions(): Promise<DesktopState>;
  captureSources(): Promise<CaptureSource[]>;
  chooseCapture(id: string | null): Promise<void>;
  onState(callback: (state: DesktopState) => void): Unsubscribe;
  /** An app path, or "__resume" after the computer woke up. */
  onNavigate(callback: (target: string) => void): Unsubscribe;
  onSettings(callback: () => void): Unsubscribe;
}
