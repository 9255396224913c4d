/**
 * An in-memory stand-in for Electron that unit tests of the host get when a module imports "electron". Calls that
 * would leave the process are Vitest mocks with a harmless answer: `vi.mocked(dialog.showMessageBox)` reads them and
 * gives them another one. Events are raised with `emit`, as Electron itself would.
 */
import { EventEmitter } from "node:events";
import { openAsBlob } from "node:fs";
import { fileURLToPath } from "node:url";
import type Electron from "electron";
import { vi } from "vitest";

/**
 * Picks the listed members from Electron's own types, so a mock whose signature doesn't fit them
 * fails the type check.
 */
type Methods<Type, Names extends keyof Type> = Pick<Type, Names>;

/** The event object that Electron passes where a listener may stop the default. */
export function preventable() {
  const event = {
    defaultPrevented: false,
    // Writes to `event` and not to `this`, so it also works when a listener takes the function off
    // the object. Whoever emits reads `defaultPrevented` from the same object afterwards.
    preventDefault: () => {
      event.defaultPrevented = true;
    },
  };
  return event;
}

/**
 * Reads `file:` addresses from disk, which Node's own `fetch` doesn't do, and ignores `init` for
 * them. Anything else goes to the global `fetch`, so a test that must stay off the network has to
 * replace one of the two.
 */
async function fetchPastHandlers(input: string | Request, init?: RequestInit): Promise<Response> {
  const url = typeof input === "string" ? input : input.url;
  if (!url.startsWith("file:")) return fetch(input, init);
  // Some computers have other ideas of what a file is.
  return new Response(await openAsBlob(fileURLToPath(url)), { headers: { "content-type": "text/plain" } });
}

class Session extends EventEmitter {
  /**
   * Only records the registration. A test takes the handler from the mock's calls and runs it
   * itself.
   */
  readonly protocol = { handle: vi.fn<Electron.Protocol["handle"]>() };
  readonly fetch = vi.fn(fetchPastHandlers);
  readonly getCacheSize = vi.fn(async () => 0);
  readonly clearCache = vi.fn(async () => {});
  readonly setPermissionCheckHandler = vi.fn<Electron.Session["setPermissionCheckHandler"]>();
  readonly setPermissionRequestHandler = vi.fn<Electron.Session["setPermissionRequestHandler"]>();
  readonly setDisplayMediaRequestHandler = vi.fn<Electron.Session["setDisplayMediaRequestHandler"]>();
}

/**
 * Lives as long as this module instance, so handlers and calls recorded in one test are still
 * there in the next unless they are cleared.
 */
const sessions = new Map<string, Session>();

export const session = {
  // The same name gives the same session, so a test can ask for the partition that the host uses
  // and inspect its mocks.
  fromPartition(partition: string): Session {
    const known = sessions.get(partition) ?? new Session();
    sessions.set(partition, known);
    return known;
  },
};

class WebContents extends EventEmitter {
  /**
   * `loadURL` of the window writes the address here and `getURL` reads it back. The null parent
   * marks the frame as the top one.
   */
  readonly mainFrame = { url: "", parent: null };
  readonly send = vi.fn<Electron.WebContents["send"]>();
  readonly setWindowOpenHandler = vi.fn<Electron.WebContents["setWindowOpenHandler"]>();
  readonly isLoadingMainFrame = vi.fn(() => false);
  readonly reload = vi.fn();
  readonly getURL = () => this.mainFrame.url;
}

/**
 * Keeps just enough state for show, hide, minimise, maximise and close to be seen through the
 * usual getters. The methods are mocks that also change that state, so replacing an implementation
 * stops the change too.
 */
export class BrowserWindow extends EventEmitter {
  /**
   * A window stays in this set until it is destroyed, so one that a test leaves open is also seen
   * by later tests in the same module instance.
   */
  static readonly all = new Set<BrowserWindow>();
  readonly webContents = new WebContents();
  /**
   * Set once from the options; maximising and minimising leave it alone, as normal bounds require.
   */
  private bounds: Electron.Rectangle;
  private state = { destroyed: false, visible: false, minimized: false, maximized: false };

  constructor(readonly options: Electron.BrowserWindowConstructorOptions = {}) {
    super();
    // Without options the window is 800 by 600 and visible at once; `show: false` is what makes it
    // start hidden.
    const { x = 0, y = 0, width = 800, height = 600, show = true } = options;
    this.bounds = { x, y, width, height };
    this.state.visible = show;
    BrowserWindow.all.add(this);
  }

  static getAllWindows = () => [...BrowserWindow.all];

  /**
   * The address changes during the call, before the promise settles. No loading events follow, so
   * a test that needs them emits them on `webContents`.
   */
  readonly loadURL = vi.fn(async (url: string) => {
    this.webContents.mainFrame.url = url;
  });
  readonly show = vi.fn(() => {
    this.state.visible = true;
  });
  readonly hide = vi.fn(() => {
    this.state.visible = false;
  });
  readonly focus = vi.fn();
  readonly setMenuBarVisibility = vi.fn();
  /**
   * The event is raised inside the call, after the flag is set, so a listener already sees the
   * window as maximised.
   */
  readonly maximize = vi.fn(() => {
    this.state.maximized = true;
    this.emit("maximize");
  });
  /**
   * Leaves the maximised flag as it is. `isMaximized` is false while the window is minimised and
   * true again after `restore`.
   */
  readonly minimize = vi.fn(() => {
    this.state.minimized = true;
  });
  readonly restore = vi.fn(() => {
    this.state.minimized = false;
  });
  isDestroyed = () => this.state.destroyed;
  isVisible = () => this.state.visible;
  isMinimized = () => this.state.minimized;
  isMaximized = () => this.state.maximized && !this.state.minimized;
  getNormalBounds = () => this.bounds;

  /** Asks the listeners first, as a click on the close button does. */
  close(): void {
    // `emit` runs the listeners synchronously, so the decision is final when it returns. A
    // listener that calls `preventDefault` after an `await` is too late.
    const event = preventable();
    this.emit("close", event);
    if (!event.defaultPrevented) this.destroy();
  }

  /**
   * Skips the "close" event, so listeners can't stop it.
   */
  destroy(): void {
    // The flag is set before "closed" is emitted, so a listener that destroys the window again
    // returns here and the event is raised once.
    if (this.state.destroyed) return;
    this.state.destroyed = true;
    BrowserWindow.all.delete(this);
    this.emit("closed");
  }
}

type AppCalls = Methods<
  Electron.App,
  | "disableHardwareAcceleration"
  | "getAppPath"
  | "getPath"
  | "getPreferredSystemLanguages"
  | "isDefaultProtocolClient"
  | "isReady"
  | "quit"
  | "requestSingleInstanceLock"
  | "setAppUserModelId"
  | "setAsDefaultProtocolClient"
  | "setLoginItemSettings"
  | "setName"
  | "setPath"
  | "whenReady"
>;

/**
 * The answers describe a first instance that is already ready. They are fixed: `getPath` gives the
 * same folder for each name, and `setPath` doesn't change it.
 */
const appCalls: AppCalls = {
  disableHardwareAcceleration: vi.fn(),
  getAppPath: vi.fn(() => "/app"),
  getPath: vi.fn(() => "/user-data"),
  getPreferredSystemLanguages: vi.fn(() => ["en-GB"]),
  isDefaultProtocolClient: vi.fn(() => false),
  isReady: vi.fn(() => true),
  quit: vi.fn(),
  requestSingleInstanceLock: vi.fn(() => true),
  setAppUserModelId: vi.fn(),
  setAsDefaultProtocolClient: vi.fn(() => true),
  setLoginItemSettings: vi.fn(),
  setName: vi.fn(),
  setPath: vi.fn(),
  whenReady: vi.fn(async () => {}),
};

/**
 * The mocks are copied onto an emitter, so one object both answers calls and lets a test raise app
 * events.
 */
export const app = Object.assign(new EventEmitter(), appCalls, {
  isPackaged: false,
  commandLine: { appendSwitch: vi.fn() },
  dock: undefined,
});

export const dialog = {
  /** Answers with the first button. */
  showMessageBox: vi.fn(async () => ({ response: 0, checkboxChecked: false })),
  showErrorBox: vi.fn(),
};

export const shell = { openExternal: vi.fn(async () => {}) };

/**
 * The return type is spelled out because a bare `[]` would be inferred as an empty list that tests
 * couldn't fill with sources.
 */
export const desktopCapturer = {
  getSources: vi.fn(async (): Promise<Electron.DesktopCapturerSource[]> => []),
};

/** Secure storage that is there but seals nothing: texts are only marked, so that a test sees what went through. */
export const safeStorage: Methods<
  Electron.SafeStorage,
  | "decryptString"
  | "encryptString"
  | "getSelectedStorageBackend"
  | "isAsyncEncryptionAvailable"
  | "isEncryptionAvailable"
> = {
  isAsyncEncryptionAvailable: vi.fn(async () => true),
  isEncryptionAvailable: vi.fn(() => true),
  getSelectedStorageBackend: vi.fn(() => "gnome_libsecret" as const),
  encryptString: vi.fn((text) => Buffer.from(`sealed:${text}`)),
  decryptString: vi.fn((sealed) => {
    const text = sealed.toString();
    // Bytes without the mark fail as foreign ciphertext would, so a test can provoke the error
    // with arbitrary text. "sealed:abc" comes back as "abc".
    if (!text.startsWith("sealed:")) throw new Error("Error while decrypting the ciphertext");
    return text.slice("sealed:".length);
  }),
};

/**
 * Both screen calls answer with this one object, so the primary display is also found in the list
 * of all.
 */
const primaryDisplay = { id: 1, workArea: { x: 0, y: 0, width: 1920, height: 1080 } };

export const screen = {
  getPrimaryDisplay: vi.fn(() => primaryDisplay),
  getAllDisplays: vi.fn(() => [primaryDisplay]),
};

export class Notification extends EventEmitter {
  static readonly isSupported = vi.fn(() => true);
  /**
   * Grows with each `show`, also when the same notification is shown twice, and closing removes
   * nothing. Tests that count entries have to empty it first.
   */
  static readonly shown: Notification[] = [];

  constructor(readonly options: Electron.NotificationConstructorOptions) {
    super();
  }

  show = vi.fn(() => Notification.shown.push(this));
  close = vi.fn(() => this.emit("close"));
}

/**
 * Hands the template back unchanged, so a test can find an entry in it and call its `click`.
 */
export const Menu = {
  buildFromTemplate: vi.fn((template: Electron.MenuItemConstructorOptions[]) => ({
    template,
    popup: vi.fn(),
  })),
  setApplicationMenu: vi.fn(),
};

/**
 * Clicks on the icon are raised with `emit`; the menu it was given is read from the calls of
 * `setContextMenu`.
 */
export class Tray extends EventEmitter {
  readonly setToolTip = vi.fn();
  readonly setContextMenu = vi.fn();
}

export const nativeImage = { createFromPath: vi.fn(() => ({ resize: vi.fn(() => ({})) })) };

/**
 * A mock of its own around the same function, so its calls are counted apart from those of a
 * session's `fetch`.
 */
export const net = { fetch: vi.fn(fetchPastHandlers) };
export const powerMonitor = new EventEmitter();
export const autoUpdater = new EventEmitter();
export const ipcMain = { handle: vi.fn<Electron.IpcMain["handle"]>() };
/**
 * A push from the host is imitated with `emit` on the channel's name. `invoke` gives undefined
 * until a test supplies an answer.
 */
export const ipcRenderer = Object.assign(new EventEmitter(), {
  invoke: vi.fn<Electron.IpcRenderer["invoke"]>(),
});
/**
 * The object offered to the page is found in the arguments of this mock; nothing is put on a
 * window.
 */
export const contextBridge = { exposeInMainWorld: vi.fn<Electron.ContextBridge["exposeInMainWorld"]>() };
