/**
 * The live side of one signed-in account on this device: its session, its state and what keeps the two in step with
 * the service. The app root makes it, shows what it has on the device at once, and then starts it.
 */
import * as v from "valibot";
import { pairingFingerprint } from "../../crypto/pairing";
import { AccountSession } from "../account/account-session";
import { DeviceKeySession } from "../account/device-key-session";
import type { DeviceRecord } from "../account/device-record";
import { IdentityDirectory, type IdentityPin } from "../account/identity-directory";
import { TokenVault } from "../account/token-vault";
import { ApiClient, ApiError } from "../api/api";
import { signInWithDeviceProof } from "../api/device-proof";
import type { SessionGrant } from "../records/account";
import type { DeviceSessionAnswer } from "../records/devices";
import { ExperimentClient, ExperimentsAnswer } from "../signals";
import type { AppPhase, AppState, Notice, OwnRecord } from "../state/app-state";
import { AppStateStore } from "../state/app-state-store";
import { addNotice, removeNotice } from "../state/state-changes";
import type { LocalStore } from "../storage/local-store";
import { mergeSnapshotIntoState, SnapshotKeeper, SnapshotVault } from "../storage/snapshot";
import { applyMetadata, fetchMetadata } from "./metadata";

export class ClientEngine {
  readonly state = new AppStateStore();
  readonly session: AccountSession | DeviceKeySession;
  readonly api: ApiClient;
  readonly snapshots: SnapshotKeeper;
  readonly directory: IdentityDirectory;
  readonly signals: ExperimentClient;

  private opened: Promise<void> | null = null;
  private refreshing: Promise<void> | null = null;
  private signingOut = false;
  private stopped = false;
  private lastNotice = 0;

  constructor(
    private record: DeviceRecord,
    readonly store: LocalStore,
    base: string,
  ) {
    this.session = record.account
      ? new AccountSession(base, new TokenVault(store), (reason) => this.accountSessionEnded(reason))
      : new DeviceKeySession(base, record, (reason) => this.revoked(reason));
    this.api = new ApiClient(base, this.session);
    this.snapshots = new SnapshotKeeper(new SnapshotVault(store, record.userId), this.state);
    this.directory = new IdentityDirectory(this.api, store, record, (pin) => this.identityChanged(pin));
    this.signals = new ExperimentClient({
      features: () => this.state.get().server?.features ?? [],
      getExperiments: () => this.api.json("GET", "/v1/experiments", ExperimentsAnswer),
      send: (events) =>
        this.api.json("POST", "/v1/analytics/events", v.unknown(), { body: { platform: "web", events } }),
    });
  }

  /** This device's record, as it is now. */
  get device(): DeviceRecord {
    return this.record;
  }

  /** Fills the state from what is on the device, once. */
  open(): Promise<void> {
    this.opened ??= this.openLocal();
    return this.opened;
  }

  private async openLocal(): Promise<void> {
    const { userId, deviceId, username, identityKey, keys, deviceName } = this.record;
    const me: OwnRecord = {
      userId,
      deviceId,
      username,
      displayName: username,
      identityKey,
      avatarColor: 0,
      statusText: null,
      deviceFingerprint: await pairingFingerprint(keys.signingPublic),
      deviceName,
    };
    // It only saves time: where it can't be read, the service's answers fill the state.
    await this.drawSnapshot().catch(() => {});
    this.state.update((state) => ({ ...state, phase: "ready", me: { ...me, ...state.me } }));
  }

  /** The last look of the app, unless the session is over: then nobody should see it before signing in. */
  private async drawSnapshot(): Promise<void> {
    if (this.session instanceof AccountSession && !(await this.session.restorable())) return;
    const snapshot = await this.snapshots.restore();
    if (snapshot) this.state.update((state) => mergeSnapshotIntoState(state, snapshot));
  }

  /** Goes live: with the session of a sign-in that has just ended, else with the stored one. */
  async start(grant?: SessionGrant | DeviceSessionAnswer): Promise<void> {
    this.stopped = false;
    if (grant) await this.adopt(grant);
    await this.open();
    // Without network this fails too, and the app still shows what is on the device.
    if (!grant) await this.session.reauthenticate();
    if (this.stopped || this.state.get().phase !== "ready") return;
    this.goLive();
    void this.reportOpening();
  }

  private async adopt(grant: SessionGrant | DeviceSessionAnswer): Promise<void> {
    if ("accessToken" in grant) {
      if (this.session instanceof AccountSession) await this.session.adopt(grant);
    } else if (this.session instanceof DeviceKeySession) {
      this.session.adopt(grant);
    }
  }

  private goLive(): void {
    this.snapshots.start();
    document.addEventListener("visibilitychange", this.flushSignals);
    window.addEventListener("online", this.catchUp);
    this.catchUp();
  }

  /** Another engine may take the account over from here on: what is still under way changes nothing. */
  stop(): void {
    this.stopped = true;
    this.snapshots.stop();
    this.signals.stop();
    document.removeEventListener("visibilitychange", this.flushSignals);
    window.removeEventListener("online", this.catchUp);
  }

  private readonly flushSignals = (): void => {
    if (document.visibilityState === "hidden") void this.signals.flush();
  };

  private readonly catchUp = (): void => {
    if (this.state.get().phase === "ready") void this.refreshAll();
  };

  private async reportOpening(): Promise<void> {
    await this.refreshAll();
    if (!this.stopped) await this.signals.refresh();
    if (!this.stopped) this.signals.track("app.opened");
  }

  /** Brings the account's metadata up to date. Never fails: what it can't load stays as it was. */
  refreshAll(): Promise<void> {
    this.refreshing ??= this.refreshMetadata().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  private async refreshMetadata(): Promise<void> {
    try {
      const metadata = await fetchMetadata(this);
      if (!this.stopped) this.state.update((state) => applyMetadata(state, metadata));
    } catch (error) {
      // An ended session has a screen of its own.
      if (error instanceof ApiError && (error.isUnreachable || error.status === 401)) return;
      this.notice("error", error instanceof ApiError ? error.message : "Couldn't load your conversations.");
    }
  }

  notice(kind: Notice["kind"], text: string): void {
    this.lastNotice += 1;
    const notice = { id: this.lastNotice, kind, text };
    this.state.update((state) => addNotice(state, notice));
  }

  dismissNotice(id: number): void {
    this.state.update((state) => removeNotice(state, id));
  }

  /** While signing out, the end of the session is no news. */
  setSigningOut(signingOut: boolean): void {
    this.signingOut = signingOut;
  }

  private accountSessionEnded(reason: string): void {
    if (this.signingOut) return;
    if (reason === "account_disabled") this.revoked(reason);
    else this.setPhase("reauth", reason);
  }

  private revoked(reason: string): void {
    if (this.signingOut) return;
    this.stop();
    this.setPhase("revoked", reason);
  }

  private setPhase(phase: AppPhase, phaseReason: string | null): void {
    this.state.update((state): AppState => ({ ...state, phase, phaseReason }));
  }

  /** Continues an ended session with the password. `email` is given when the account's address has changed. */
  async signInAgain(password: string, email?: string, totpCode?: string): Promise<void> {
    if (!(this.session instanceof AccountSession)) {
      throw new Error("This browser isn't signed in with a Vantro account.");
    }
    try {
      const grant = await signInWithDeviceProof(this.api.base, this.record, password, email, totpCode);
      await this.continueWith(this.session, grant);
    } catch (error) {
      const isShutOut =
        error instanceof ApiError && (error.code === "device_revoked" || error.code === "account_disabled");
      if (!isShutOut) throw error;
      this.revoked(error.code);
    }
  }

  async signInAgainWithProvider(grant: SessionGrant): Promise<void> {
    const isOwn =
      grant.account.id === this.record.account?.id && grant.session.deviceId === this.record.deviceId;
    if (!(this.session instanceof AccountSession) || !isOwn) {
      throw new Error("Sign in with the Vantro account that owns this browser's messages.");
    }
    await this.continueWith(this.session, grant);
  }

  private async continueWith(session: AccountSession, grant: SessionGrant): Promise<void> {
    await session.adopt(grant);
    await this.accountEmailChanged(grant.account.email);
    // Signed out, or taken over by another page, while the service was answering.
    if (this.signingOut || this.stopped) return;
    this.setPhase("ready", null);
    this.goLive();
  }

  async accountEmailChanged(email: string): Promise<void> {
    const { account } = this.record;
    if (!account || account.email === email) return;
    const record = { ...this.record, account: { ...account, email } };
    await this.store.saveDevice(record);
    this.record = record;
  }

  /** Trusts a contact's new security key. Does nothing when none waits to be accepted. */
  async acceptIdentity(userId: string): Promise<void> {
    const pin = await this.store.pin(userId);
    if (!pin?.changedTo) return;
    await this.directory.acceptIdentity(userId, pin.changedTo);
    const identityAlerts = await this.store.changedPins();
    this.state.update((state) => ({ ...state, identityAlerts }));
  }

  private identityChanged(pin: IdentityPin): void {
    this.state.update((state) => ({
      ...state,
      identityAlerts: [...state.identityAlerts.filter(({ userId }) => userId !== pin.userId), pin],
    }));
  }
}
