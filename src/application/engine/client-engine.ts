/**
 * Opens, starts and stops the live side of one signed-in account on this device, and takes it through the ends of its
 * sessions. What the account can do besides stands in functions over the `Engine` record.
 */
import * as v from "valibot";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import type { DeviceSessionAnswer } from "../../../contract/accounts/device-records";
import { pairingFingerprint } from "../../../contract/crypto/pairing";
import { MINUTE_MS } from "../../../contract/time/durations";
import { AccountSession } from "../account/account-session";
import { DeviceKeySession, findRevocation } from "../account/device-key-session";
import type { DeviceRecord } from "../account/keys/device-record";
import { IdentityDirectory } from "../account/keys/identity-directory";
import { TokenVault } from "../account/token-vault";
import { ApiClient, ApiError } from "../api/api";
import { socketUrl } from "../api/config";
import { signInWithDeviceProof } from "../api/device-proof";
import { ReadableError } from "../readable-error";
import { ExperimentClient, ExperimentsAnswer } from "../signals";
import type { AppPhase, Notice, OwnRecord, UnsentPlace } from "../state/app-state";
import { AppStateStore } from "../state/app-state-store";
import { addNotice, withIdentity } from "../state/state-changes";
import type { LocalStore } from "../storage/local-store";
import { SealedValues } from "../storage/sealed-values";
import { mergeSnapshotIntoState, SnapshotKeeper, SnapshotVault } from "../storage/snapshot";
import { RealtimeSocket } from "./connection/realtime-socket";
import { refreshAll } from "./connection/refresh";
import type { ServerFrame } from "./connection/server-frames";
import type { Engine, EngineArea } from "./engine";

const ASK_AGAIN_AFTER_MS = 10_000;
/** What the service says to a device whose keys open the account no more. */
const SHUT_OUT: ReadonlySet<string> = new Set(["device_revoked", "keys_replaced", "account_disabled"]);

export class ClientEngine implements Engine {
  readonly state = new AppStateStore();
  readonly session: AccountSession | DeviceKeySession;
  readonly api: ApiClient;
  readonly snapshots: SnapshotKeeper;
  readonly directory: IdentityDirectory;
  readonly signals: ExperimentClient;
  readonly socket: RealtimeSocket;

  private opened: Promise<void> | null = null;
  /** Of the present time of being live; aborted before the first one. */
  private period = AbortSignal.abort();
  private endPeriod = () => {};
  private signingOut = false;
  private stopped = false;
  private lastNotice = 0;

  constructor(
    private record: DeviceRecord,
    readonly store: LocalStore,
    base: string,
    readonly areas: readonly EngineArea[],
  ) {
    this.session = record.account
      ? new AccountSession(base, new TokenVault(store), (reason) => this.accountSessionEnded(reason))
      : new DeviceKeySession(base, record, (reason) => this.revoked(reason));
    this.api = new ApiClient(base, this.session);
    const sealed = new SealedValues(store, record.userId);
    this.snapshots = new SnapshotKeeper(new SnapshotVault(sealed), this.state);
    this.directory = new IdentityDirectory(this.api, store, record, (pin) =>
      this.state.update((state) => withIdentity(state, pin)),
    );
    this.signals = new ExperimentClient({
      features: () => this.state.get().server?.features ?? [],
      getExperiments: () => this.api.json("GET", "/v1/experiments", ExperimentsAnswer),
      send: (events) =>
        this.api.json("POST", "/v1/analytics/events", v.unknown(), { body: { platform: "web", events } }),
    });
    this.socket = new RealtimeSocket({
      url: socketUrl,
      token: () => this.session.token(),
      onFrame: (frame) => this.handleFrame(frame),
      onState: (connection) => this.state.update((state) => ({ ...state, connection })),
      onUnauthorized: () => this.session.reauthenticate(),
    });
  }

  get device(): DeviceRecord {
    return this.record;
  }

  get live(): AbortSignal {
    return this.period;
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
    for (const area of this.areas) await area.open?.(this);
    this.state.update((state) => ({ ...state, phase: "ready", me: { ...me, ...state.me } }));
  }

  /** The last look of the app, unless the session is over: then nobody should see it before signing in. */
  private async drawSnapshot(): Promise<void> {
    if (this.session instanceof AccountSession && !(await this.session.restorable())) return;
    const snapshot = await this.snapshots.restore();
    if (!snapshot) return;
    for (const summary of snapshot.local) await this.store.putConversation(summary);
    this.state.update((state) => mergeSnapshotIntoState(state, snapshot));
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
      if (this.session instanceof AccountSession) return this.session.adopt(grant);
    } else if (this.session instanceof DeviceKeySession) {
      return this.session.adopt(grant);
    }
  }

  private goLive(): void {
    this.endPeriod();
    const period = new AbortController();
    this.period = period.signal;
    this.endPeriod = () => period.abort();
    this.snapshots.start();
    this.socket.start();
    document.addEventListener("visibilitychange", this.flushSignals, { signal: this.live });
    void refreshAll(this);
    for (const area of this.areas) area.goLive?.(this);
  }

  /** Before signing out. Fails when the service doesn't have everything yet that only this device has. */
  async handOver(): Promise<void> {
    for (const area of this.areas) await area.handOver?.(this);
  }

  /** Another engine may take the account over from here on: what is still under way changes nothing. */
  stop(): void {
    this.stopped = true;
    this.endLive();
  }

  private endLive(): void {
    this.endPeriod();
    this.socket.stop();
    this.snapshots.stop();
    this.signals.stop();
  }

  private readonly flushSignals = (): void => {
    if (document.visibilityState === "hidden") void this.signals.flush();
  };

  private async reportOpening(): Promise<void> {
    const { live } = this;
    await refreshAll(this);
    if (!live.aborted) await this.signals.refresh();
    if (!live.aborted) this.signals.track("app.opened");
  }

  private async handleFrame(frame: ServerFrame): Promise<void> {
    const { live } = this;
    const draw = this.state.hold();
    try {
      for (const { frames } of this.areas) {
        if (live.aborted) return;
        // The table's types tie each handler to its own kind of frame, which a look-up by name can't follow.
        const handle = frames?.[frame.t] as ((engine: Engine, frame: ServerFrame) => unknown) | undefined;
        await handle?.(this, frame);
      }
    } finally {
      // Frames come in crowds, and those that are here already are drawn together. Hidden pages have slow timers.
      if (document.hidden) draw();
      else setTimeout(draw);
    }
  }

  notice(kind: Notice["kind"], text: string, unsent?: UnsentPlace): void {
    this.lastNotice += 1;
    const notice = { id: this.lastNotice, kind, text, unsent };
    this.state.update((state) => addNotice(state, notice));
  }

  /** While signing out, the end of the session is no news. */
  setSigningOut(signingOut: boolean): void {
    this.signingOut = signingOut;
  }

  private accountSessionEnded(reason: string): void {
    if (this.signingOut) return;
    if (reason === "account_disabled") {
      this.revoked(reason);
      return;
    }
    this.endLive();
    this.setPhase("reauth", reason);
    void this.askWhatHappened();
  }

  /**
   * A browser that was removed from the account erases what it holds as soon as it hears so, by whatever road it heard that
   * its session is over, and also when it is removed only after that. Nobody has to sign in for it.
   */
  private async askWhatHappened(): Promise<void> {
    const { period } = this;
    const isOver = () => !this.stopped && this.period === period && this.state.get().phase === "reauth";
    while (isOver()) {
      // Undefined while the service can't be asked.
      const reason = await findRevocation(this.api.base, this.record).catch(() => undefined);
      if (reason && isOver()) this.revoked(reason);
      const pause = reason === undefined ? ASK_AGAIN_AFTER_MS : MINUTE_MS;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }

  private revoked(reason: string): void {
    if (this.signingOut) return;
    this.stop();
    this.setPhase("revoked", reason);
  }

  private setPhase(phase: AppPhase, phaseReason: string | null): void {
    // Whoever still asks for something finds a session that is gone, which mustn't cover why.
    this.state.update((state) => (state.phase === "revoked" ? state : { ...state, phase, phaseReason }));
  }

  /** Continues an ended session with the password. `email` is given when the account's address has changed. */
  async signInAgain(password: string, email?: string, totpCode?: string): Promise<void> {
    if (!(this.session instanceof AccountSession)) {
      throw new ReadableError("This computer isn't signed in with a Vantro account.");
    }
    try {
      const grant = await signInWithDeviceProof(this.api.base, this.record, password, email, totpCode);
      await this.continueWith(this.session, grant);
    } catch (error) {
      const isShutOut = error instanceof ApiError && SHUT_OUT.has(error.code);
      if (!isShutOut) throw error;
      this.revoked(error.code);
    }
  }

  async signInAgainWithProvider(grant: SessionGrant): Promise<void> {
    const isOwn =
      grant.account.id === this.record.account?.id && grant.session.deviceId === this.record.deviceId;
    if (!(this.session instanceof AccountSession) || !isOwn) {
      throw new ReadableError("Sign in with the Vantro account that owns this computer's messages.");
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
    if (account && account.email !== email) {
      await this.saveDevice({ ...this.record, account: { ...account, email } });
    }
  }

  async saveDevice(device: DeviceRecord): Promise<void> {
    await this.store.saveDevice(device);
    this.record = device;
  }
}
