/**
 * A signed-in account for tests of one subject: real state, real storage and the real reading of answers, but a service
 * that says what the test tells it to. Tests of the road between two people use the real service instead.
 */
import { IDBFactory } from "fake-indexeddb";
import { onTestFinished, vi } from "vitest";
import type { DeviceRecord } from "../application/account/keys/device-record";
import { IdentityDirectory } from "../application/account/keys/identity-directory";
import { ApiClient, ApiError, type ApiRequestOptions } from "../application/api/api";
import type { ClientFrame, ServerFrame } from "../application/engine/connection/server-frames";
import type { Engine, EngineArea } from "../application/engine/engine";
import { ExperimentClient } from "../application/signals";
import { type AppState, INITIAL_APP_STATE, type OwnRecord } from "../application/state/app-state";
import { AppStateStore } from "../application/state/app-state-store";
import { addNotice, withIdentity } from "../application/state/state-changes";
import { LocalStore } from "../application/storage/local-store";
import { SealedValues } from "../application/storage/sealed-values";
import { SnapshotKeeper, SnapshotVault } from "../application/storage/snapshot";

interface TestRequest {
  /** Such as "GET /v1/users/me?x=1". */
  route: string;
  body: unknown;
}

/** A value answers as it is, an `ApiError` refuses, and a function works the answer out. */
type TestAnswer = unknown | ApiError | ((request: TestRequest) => unknown);

export interface TestEngineOptions {
  state?: Partial<AppState>;
  /** By method and path without its query; "*" stands for one segment. */
  answers?: Record<string, TestAnswer>;
  areas?: readonly EngineArea[];
  /** What is on the disk, for a test that starts the account again. */
  disk?: IDBFactory;
}

export interface TestEngine extends Engine {
  requests: TestRequest[];
  /** What the account sent over its socket. */
  frames: ClientFrame[];
  answers: Record<string, TestAnswer>;
  disk: IDBFactory;
  /** Hands the areas a frame as if the service had sent it. */
  receive(frame: ServerFrame): Promise<void>;
  stop(): void;
}

export const ME: OwnRecord = {
  userId: "me",
  deviceId: "here",
  username: "me",
  displayName: "Me",
  identityKey: "key",
  avatarColor: 0,
  statusText: null,
  deviceFingerprint: "",
  deviceName: "Laptop",
};

export async function makeEngine(options: TestEngineOptions = {}): Promise<TestEngine> {
  const { answers = {}, areas = [], disk = new IDBFactory() } = options;
  const state = new AppStateStore({ ...INITIAL_APP_STATE, phase: "ready", me: ME, ...options.state });
  const requests: TestRequest[] = [];
  const frames: ClientFrame[] = [];
  const api = new TableApi(answers, requests);
  vi.stubGlobal("indexedDB", disk);
  const store = await LocalStore.open();
  const period = new AbortController();
  let device = { ...ME, linkedAt: 1 } as unknown as DeviceRecord;
  let lastNotice = 0;

  const engine: TestEngine = {
    state,
    store,
    api,
    areas,
    requests,
    frames,
    answers,
    disk,
    // Nothing that one subject does asks for the session itself.
    session: undefined as never,
    directory: new IdentityDirectory(api, store, ME, (pin) =>
      state.update((current) => withIdentity(current, pin)),
    ),
    snapshots: new SnapshotKeeper(new SnapshotVault(new SealedValues(store, ME.userId)), state),
    signals: new ExperimentClient({
      features: () => [],
      getExperiments: () => Promise.reject(new Error("off")),
      send: async () => {},
    }),
    socket: {
      send: (frame) => {
        frames.push(frame);
        return true;
      },
      reconnectNow: () => {},
      idle: async () => {},
    },
    get device() {
      return device;
    },
    saveDevice: async (next) => {
      device = next;
    },
    live: period.signal,
    notice: (kind, text, unsent) => {
      lastNotice += 1;
      const notice = { id: lastNotice, kind, text, unsent };
      state.update((current) => addNotice(current, notice));
    },
    receive: async (frame) => {
      for (const area of areas) {
        const handle = area.frames?.[frame.t] as
          | ((engine: Engine, frame: ServerFrame) => unknown)
          | undefined;
        await handle?.(engine, frame);
      }
    },
    stop: () => {
      period.abort();
      store.close();
    },
  };
  for (const area of areas) await area.open?.(engine);
  onTestFinished(engine.stop);
  return engine;
}

class TableApi extends ApiClient {
  constructor(
    private readonly answers: Record<string, TestAnswer>,
    private readonly requests: TestRequest[],
  ) {
    super("");
  }

  override async send(
    method: string,
    path: string,
    { body, raw }: ApiRequestOptions = {},
  ): Promise<Response> {
    const request = { route: `${method} ${path}`, body: raw ?? body };
    this.requests.push(request);
    const answer = this.find(`${method} ${path.split("?")[0]}`);
    const given = typeof answer === "function" ? await answer(request) : answer;
    if (given instanceof ApiError) throw given;
    return given instanceof Response ? given : Response.json(given ?? {});
  }

  private find(route: string): TestAnswer {
    if (Object.hasOwn(this.answers, route)) return this.answers[route];
    const segments = route.split("/");
    const known = Object.entries(this.answers).find(([name]) => {
      const parts = name.split("/");
      return (
        parts.length === segments.length && parts.every((part, at) => part === "*" || part === segments[at])
      );
    });
    return known ? known[1] : new ApiError(404, "not_found", `No answer for ${route}`);
  }
}
