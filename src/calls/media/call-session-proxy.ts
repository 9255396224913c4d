/*
 * Lets callers use a `CallSession` before the real one has loaded. Methods that return a promise
 * wait for the load and then forward, so a failed load rejects them, except in `disconnect`.
 * Methods that return nothing are put off until the load and dropped if it fails. Methods that
 * must answer at once read `session` and give null, zero or something empty until it is set.
 */
import type { CallSession } from "../call-session";

/** Stands in for a session that is still being loaded. */
export class CallSessionProxy implements CallSession {
  private session: CallSession | null = null;

  constructor(private readonly loading: Promise<CallSession>) {
    // Registered before a method can wait on the same promise. Callbacks run in the order of their
    // registration, so `session` is set by the time a forwarded call runs.
    loading.then(
      (session) => {
        this.session = session;
      },
      // Whoever waits for the session hears of the failure.
      () => {},
    );
  }

  prepare: CallSession["prepare"] = async (...given) => (await this.loading).prepare(...given);
  connect: CallSession["connect"] = async (...given) => (await this.loading).connect(...given);
  setMicrophone: CallSession["setMicrophone"] = async (on) => (await this.loading).setMicrophone(on);
  setCamera: CallSession["setCamera"] = async (on) => (await this.loading).setCamera(on);
  startShare: CallSession["startShare"] = async (options) => (await this.loading).startShare(options);
  stopShare: CallSession["stopShare"] = async () => (await this.loading).stopShare();
  setShareQuality: CallSession["setShareQuality"] = async (quality) =>
    (await this.loading).setShareQuality(quality);
  switchDevice: CallSession["switchDevice"] = async (...given) => (await this.loading).switchDevice(...given);
  startAudio: CallSession["startAudio"] = async () => (await this.loading).startAudio();

  /**
   * A session that is still loading is awaited and then closed, so it can't open after the call
   * has ended. If the load failed there is nothing to close, and this still resolves.
   */
  async disconnect(): Promise<void> {
    const session = await this.loading.catch(() => null);
    await session?.disconnect();
  }

  setDeafened: CallSession["setDeafened"] = (isDeafened) =>
    this.whenLoaded((session) => session.setDeafened(isDeafened));
  setOutput: CallSession["setOutput"] = (output) => this.whenLoaded((session) => session.setOutput(output));
  watchShare: CallSession["watchShare"] = (key) => this.whenLoaded((session) => session.watchShare(key));

  /**
   * Even after the load, `apply` runs in a later microtask, so a getter called right after a
   * setter may still give the old state.
   */
  private whenLoaded(apply: (session: CallSession) => void): void {
    this.loading.then(apply, () => {});
  }

  activeDevice: CallSession["activeDevice"] = (kind) => this.session?.activeDevice(kind) ?? null;
  participants: CallSession["participants"] = () => this.session?.participants() ?? [];
  remoteCount: CallSession["remoteCount"] = () => this.session?.remoteCount() ?? 0;
  shares: CallSession["shares"] = () => this.session?.shares() ?? [];
  /**
   * Before the load nothing is attached, nor is it made up for later: the caller gets a function
   * that does nothing and has to attach again.
   */
  attachVideo: CallSession["attachVideo"] = (...given) => this.session?.attachVideo(...given) ?? (() => {});
  attachShare: CallSession["attachShare"] = (...given) => this.session?.attachShare(...given) ?? (() => {});
}
