/** A host for the page's tests: it answers at once, and tests push its states and requests. */
import { vi } from "vitest";
import type { DesktopState, VantroDesktop } from "../../../desktop/shared/bridge";

export const DESKTOP_STATE: DesktopState = {
  isolatedTest: false,
  permissions: {},
  browserHandoff: true,
  protocolRegistered: true,
  systemLanguages: ["en-US"],
  preferences: {
    performance: "auto",
    cacheMB: 256,
    hardwareAcceleration: true,
    closeToTray: true,
    startAtLogin: false,
    notifications: true,
    updateMode: "automatic",
    channel: "stable",
  },
  profile: { mode: "balanced", ramGB: 16, logicalCpus: 8, reducedEffects: false, hardwareAcceleration: true },
  build: {
    version: "1.2.3",
    commit: "0a1b2c",
    timestamp: "2026-01-02T03:04:05Z",
    channel: "stable",
    distribution: "direct",
    updateLab: false,
  },
  update: { status: "idle" },
  busy: false,
  cacheBytes: 1_572_864,
  withoutEffect: [],
};

/** Puts the host into the page, with what the test says of it. */
export function installFakeDesktop(answers: Partial<VantroDesktop> = {}) {
  const listeners = { state: vi.fn(), navigate: vi.fn(), settings: vi.fn() };
  const subscribe = (name: keyof typeof listeners) => (callback: (value: never) => void) => {
    listeners[name].mockImplementation(callback);
    return () => listeners[name].mockReset();
  };
  const desktop = {
    state: vi.fn(async () => DESKTOP_STATE),
    preferences: vi.fn(async () => DESKTOP_STATE),
    setBusy: vi.fn(async () => {}),
    clearTemporaryCache: vi.fn(async () => {}),
    resetPermissions: vi.fn(async () => DESKTOP_STATE),
    update: vi.fn(async () => {}),
    captureSources: vi.fn(async () => []),
    chooseCapture: vi.fn(async () => {}),
    onState: subscribe("state"),
    onNavigate: subscribe("navigate"),
    onSettings: subscribe("settings"),
    ...answers,
  };
  vi.stubGlobal("vantroDesktop", desktop);
  return { desktop, push: listeners };
}
