/** One page of the browser, in a window of its own: scripts in it, calls into it and word of what it does. */
import type { Protocol, Session } from "./cdp";

/** The isolated world of the bridge: it shares the document with the page's scripts and nothing else. */
const WORLD = "host";

export interface DocumentRequest {
  url: string;
  isMainFrame: boolean;
  isRedirect: boolean;
}

/** A document's end of the bridge. */
export interface Bridge {
  /** The script context, to answer exactly the document that spoke. */
  context: number;
  frame: string;
}

interface CallOptions {
  world?: "main";
  /** Lets the page count the call as something that the user did. */
  userGesture?: boolean;
}

export class Page {
  /** The id of the page and of its main frame. */
  readonly id: string;
  /** Typed protocol commands and events of this page: `page.session.send("Page.captureScreenshot", …)`. */
  readonly session: Session;
  /** Resolves when the page has gone, whoever closed it. */
  readonly closed: Promise<void>;
  /** Whether a document may load from the network; without a rule none does. */
  allows: (request: DocumentRequest) => boolean = () => false;
  /** The ids of the frames inside the main frame. */
  readonly #frames = new Set<string>();
  /** The bridges of the documents that are open, by their script context. */
  readonly #bridges = new Map<number, Bridge>();

  constructor(id: string, session: Session) {
    this.id = id;
    this.session = session;
    this.closed = session.closed;
  }

  async prepare(): Promise<void> {
    this.session.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId } = context.auxData as { frameId: string };
      if (context.name === WORLD) this.#bridges.set(context.id, { context: context.id, frame: frameId });
    });
    this.session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      this.#bridges.delete(executionContextId);
    });
    this.session.on("Runtime.executionContextsCleared", () => this.#bridges.clear());
    await Promise.all([this.#followFrames(this.session), this.session.send("Runtime.enable")]);
  }

  hasFrame(id: string): boolean {
    return id === this.id || this.#frames.has(id);
  }

  /**
   * Calls a function in the page's main frame and answers its awaited JSON value. The function is sent as text, so it
   * may use nothing but its arguments. It runs in the bridge's world, out of reach of the page's own scripts, unless
   * `world` says otherwise.
   */
  async call<Values extends unknown[], Result>(
    run: (...values: Values) => Result,
    values: Values,
    { world, userGesture }: CallOptions = {},
  ): Promise<Awaited<Result>> {
    const contextId = world === "main" ? undefined : await this.#bridgeContext();
    return this.evaluate(`(${run})(...${JSON.stringify(values)})`, { contextId, userGesture });
  }

  /** Runs a script in every document from the next one on, frames included, before the document's own scripts. */
  async addScript(source: string, { world }: Pick<CallOptions, "world"> = {}): Promise<void> {
    const worldName = world === "main" ? undefined : WORLD;
    await this.session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName });
  }

  /** Gives the bridge's world a global function `name(text)`, whose calls arrive here. */
  async expose(name: string, receive: (text: string, from: Bridge) => void): Promise<void> {
    this.session.on("Runtime.bindingCalled", (event) => {
      const bridge = this.#bridges.get(event.executionContextId);
      if (event.name === name && bridge) receive(event.payload, bridge);
    });
    await this.session.send("Runtime.addBinding", { name, executionContextName: WORLD });
  }

  /** The bridge of the document that the main frame shows now. */
  mainBridge(): Bridge | undefined {
    return [...this.#bridges.values()].find(({ frame }) => frame === this.id);
  }

  /** The page isn't asked: its `beforeunload` doesn't run. */
  async close(): Promise<void> {
    await this.session.send("Target.closeTarget", { targetId: this.id }).catch(() => {});
    await this.closed;
  }

  async evaluate<Result>(
    expression: string,
    options: Partial<Protocol.Runtime.evaluateParameters> = {},
  ): Promise<Awaited<Result>> {
    const { result, exceptionDetails } = await this.session.send("Runtime.evaluate", {
      ...options,
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    return result.value;
  }

  async #bridgeContext(): Promise<number> {
    // Answers the world that the frame already has.
    const { executionContextId } = await this.session.send("Page.createIsolatedWorld", {
      frameId: this.id,
      worldName: WORLD,
    });
    return executionContextId;
  }

  /** Frames of other sites live in processes of their own and tell of their inner frames themselves. */
  async #followFrames(session: Session): Promise<void> {
    session.on("Page.frameAttached", ({ frameId }) => this.#frames.add(frameId));
    session.on("Page.frameDetached", ({ frameId, reason }) => {
      if (reason === "remove") this.#frames.delete(frameId);
    });
    session.on("Target.attachedToTarget", ({ sessionId }) => {
      this.#followFrames(session.child(sessionId)).catch(() => {});
    });
    const [{ frameTree }] = await Promise.all([
      session.send("Page.getFrameTree"),
      session.send("Page.enable"),
      session.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: "iframe" }],
      }),
    ]);
    for (const { frame } of frameTree.childFrames ?? []) this.#frames.add(frame.id);
  }
}
