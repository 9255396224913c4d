/**
 * The live side of one signed-in account, as the areas of the app see it. What an area can do with it stands in
 * functions over this record, `sendText(engine, …)`, each in a file of its subject.
 */
import type { Org } from "../../../contract/communities/community-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { MessagePayload } from "../../../contract/messages/message-payload";
import type { AccountSession } from "../account/account-session";
import type { DeviceKeySession } from "../account/device-key-session";
import type { DeviceRecord } from "../account/keys/device-record";
import type { IdentityDirectory } from "../account/keys/identity-directory";
import type { ApiClient } from "../api/api";
import type { ExperimentClient } from "../signals";
import type { Notice, UnsentPlace } from "../state/app-state";
import type { AppStateStore } from "../state/app-state-store";
import type { LocalStore } from "../storage/local-store";
import type { SnapshotKeeper } from "../storage/snapshot";
import type { RealtimeSocket } from "./connection/realtime-socket";
import type { Loss, ServerFrame } from "./connection/server-frames";
import type { OutboxRecord } from "./messages/outbox-record";

export interface Engine {
  readonly state: AppStateStore;
  readonly store: LocalStore;
  readonly api: ApiClient;
  readonly session: AccountSession | DeviceKeySession;
  readonly directory: IdentityDirectory;
  readonly snapshots: SnapshotKeeper;
  readonly signals: ExperimentClient;
  readonly socket: Pick<RealtimeSocket, "send" | "reconnectNow" | "idle">;
  readonly areas: readonly EngineArea[];
  /** This device's record, as it is now. */
  readonly device: DeviceRecord;
  saveDevice(device: DeviceRecord): Promise<void>;
  /**
   * Ends with the present time of being live: when the account stops, or its session ends. Whatever waits, ticks or
   * listens for the account ends with it; signing in again begins another one.
   */
  readonly live: AbortSignal;
  notice(kind: Notice["kind"], text: string, unsent?: UnsentPlace): void;
  /** For a page that leaves the account. */
  stop(): void;
}

/** What one area does with the account beyond what its screens ask for. The shell lists the areas. */
export interface EngineArea {
  /** Fills the state from what the device keeps, before anything shows. */
  open?(engine: Engine): Promise<void>;
  /** The account has gone live: `engine.live` says for how long. */
  goLive?(engine: Engine): void;
  /** The account's metadata has just come from the service. */
  refreshed?(engine: Engine): void;
  /** The user is in conversations that this device didn't know. */
  entered?(engine: Engine, conversations: readonly Conversation[]): void;
  /** The user isn't in a community any more. The state still knows it, and the service may not say why. */
  lost?(engine: Engine, community: Org, reason: Loss | null): void;
  /**
   * The account is about to leave this device. What exists nowhere else goes to the service first; where that can't be,
   * this fails.
   */
  handOver?(engine: Engine): Promise<void>;
  /** The service has refused a change that the user sees as done. When this fails, both are tried again. */
  refused?(engine: Engine, change: OutboxRecord, refusal: unknown): Promise<void>;
  /** Frames are handled one after another, so a handler that waits holds up the next frame. */
  frames?: FrameHandlers;
  /** Changes told among devices that aren't about a message. */
  controls?: Readonly<Record<string, (engine: Engine, control: ReceivedControl) => Promise<void>>>;
}

export type FrameHandlers = {
  readonly [Kind in ServerFrame["t"]]?: (engine: Engine, frame: ServerFrame<Kind>) => Promise<void> | void;
};

export interface ReceivedControl {
  payload: MessagePayload;
  conversationId: string;
  messageId: string;
  senderUserId: string;
  senderDeviceId: string;
  /** Sent by another device of this account. */
  outgoing: boolean;
  serverTs: number;
}

/** What a subject remembers of each engine between its calls. It is made at its first use and goes with the engine. */
export function engineMemory<Memory>(make: (engine: Engine) => Memory): (engine: Engine) => Memory {
  const memories = new WeakMap<Engine, Memory>();
  return (engine) => {
    const known = memories.get(engine);
    if (known !== undefined) return known;
    const made = make(engine);
    memories.set(engine, made);
    return made;
  };
}
