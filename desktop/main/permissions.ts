/** The user's answers to "may the page use this device?", asked once and remembered on this computer. */
import { readFileSync } from "node:fs";
import type { Capability, DevicePermissions } from "../shared/bridge";
import { replacePrivateFile } from "./private-file";

export const CAPABILITIES: readonly Capability[] = ["microphone", "camera", "speakers"];

/** The devices behind the media types of a page's request; none when a type is not one of a device. */
export function mediaCapabilities(mediaTypes: readonly string[] = []): Capability[] {
  const capabilities = new Set<Capability>();
  for (const type of mediaTypes) {
    if (type === "audio") capabilities.add("microphone");
    else if (type === "video") capabilities.add("camera");
    else return [];
  }
  return [...capabilities];
}

export class PermissionStore {
  #value: DevicePermissions;
  /** Grows with every reset, so that an answer to an older question is known as such. */
  #generation = 0;
  /** The open questions by the devices that they ask for. */
  #pending = new Map<string, Promise<boolean>>();

  constructor(private readonly path: string) {
    this.#value = readAnswers(path);
  }

  get value(): DevicePermissions {
    return this.#value;
  }

  /** Whether all of these may be used; `ask` is called only for what has no answer yet. */
  async request(capabilities: readonly Capability[], ask: () => Promise<boolean>): Promise<boolean> {
    if (capabilities.length === 0 || !capabilities.every((name) => CAPABILITIES.includes(name))) return false;
    if (capabilities.some((name) => this.#value[name] === false)) return false;
    const missing = [...new Set(capabilities)].filter((name) => !this.#value[name]).sort();
    if (missing.length === 0) return true;

    const key = missing.join();
    const open = this.#pending.get(key);
    if (open) return open;
    const question = this.#ask(missing, ask).finally(() => {
      if (this.#pending.get(key) === question) this.#pending.delete(key);
    });
    this.#pending.set(key, question);
    return question;
  }

  /** Forgets every answer, and the answers to questions that are still open. */
  reset(): void {
    this.#generation += 1;
    this.#pending.clear();
    this.#value = {};
    this.#write({});
  }

  async #ask(missing: Capability[], ask: () => Promise<boolean>): Promise<boolean> {
    const generation = this.#generation;
    try {
      // The box opens in a later turn: the request that causes it is registered by then, so others can share it.
      await new Promise(setImmediate);
      const answer = await ask();
      if (generation !== this.#generation) return false;
      const value = { ...this.#value, ...Object.fromEntries(missing.map((name) => [name, answer])) };
      this.#write(value);
      this.#value = value;
      return answer;
    } catch {
      return false;
    }
  }

  #write(value: DevicePermissions): void {
    replacePrivateFile(this.path, JSON.stringify(value));
  }
}

function readAnswers(path: string): DevicePermissions {
  try {
    const stored = JSON.parse(readFileSync(path, "utf8"));
    const known = CAPABILITIES.filter((name) => typeof stored[name] === "boolean");
    return Object.fromEntries(known.map((name) => [name, stored[name]]));
  } catch {
    return {};
  }
}
