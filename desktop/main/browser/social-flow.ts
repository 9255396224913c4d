/**
 * The one browser sign-in that outlives a restart of the page or of the app: its verifier and, once the browser has
 * come back, the provider's receipt, sealed in a file. A page gets the receipt once; only its successor gets it again.
 */
import { readFileSync, rmSync } from "node:fs";
import * as v from "valibot";
import type { ResumableSocialFlow } from "../../shared/bridge";
import { TOKEN } from "../../shared/policy";
import { replacePrivateFile } from "../private-file";

/** How far ahead a sign-in may expire. */
export const SIGN_IN_LIMIT = 15 * 60_000;
const SEALED_LENGTH_LIMIT = 8192;

export const signInToken = v.pipe(v.string(), v.regex(TOKEN));
const PendingSocialFlow = v.object({
  id: signInToken,
  verifier: signInToken,
  expiresAt: v.pipe(v.number(), v.integer()),
  receipt: v.optional(signInToken),
});
type PendingSocialFlow = v.InferOutput<typeof PendingSocialFlow>;

export class SocialFlowStore {
  /** Undefined until it is first needed: the storage that opens it may come later than the app. */
  #known: PendingSocialFlow | null | undefined;
  /** The page has taken the receipt. */
  #leased = false;

  constructor(
    private readonly path: string,
    private readonly seal: (text: string) => string,
    private readonly open: (sealed: string) => string,
    private readonly now: () => number = Date.now,
  ) {}

  get #flow(): PendingSocialFlow | null {
    if (this.#known !== undefined) return this.#known;
    try {
      const sealed = readFileSync(this.path, "utf8");
      if (sealed.length > SEALED_LENGTH_LIMIT) throw new Error("Oversized pending sign-in");
      this.#known = this.#check(JSON.parse(this.open(sealed)));
    } catch {
      this.clear();
    }
    return this.#known ?? null;
  }

  /** Keeps a new sign-in in place of the former one. */
  begin(flow: Omit<PendingSocialFlow, "receipt">): void {
    this.#keep(this.#check(flow));
    this.#leased = false;
  }

  /** Keeps the receipt that the browser brought; false when it is not awaited or can't be kept. */
  accept(id: string, receipt: string): boolean {
    const flow = this.#flow;
    if (flow?.id !== id || flow.receipt !== undefined) return false;
    try {
      this.#keep(this.#check({ ...flow, receipt }));
      return true;
    } catch {
      return false;
    }
  }

  resume(): ResumableSocialFlow | null {
    if (this.#flow && this.#flow.expiresAt <= this.now()) this.clear();
    if (!this.#flow?.receipt || this.#leased) return null;
    this.#leased = true;
    const { id, verifier, receipt } = this.#flow;
    return { id, verifier, receipt };
  }

  /** The page has restarted: its successor may take the receipt. */
  releaseRenderer(): void {
    this.#leased = false;
  }

  /** Drops the kept sign-in; with an id, only when it is that one. */
  clear(id?: string): void {
    if (id !== undefined && id !== this.#flow?.id) return;
    this.#known = null;
    this.#leased = false;
    for (const path of [this.path, `${this.path}.tmp`]) {
      try {
        rmSync(path, { force: true });
      } catch {
        // What stays behind is sealed, and is refused once it has expired.
      }
    }
  }

  #check(value: unknown): PendingSocialFlow {
    const { success, output } = v.safeParse(PendingSocialFlow, value);
    const now = this.now();
    if (!success || output.expiresAt <= now || output.expiresAt > now + SIGN_IN_LIMIT) {
      throw new Error("Invalid pending sign-in");
    }
    return output;
  }

  #keep(flow: PendingSocialFlow): void {
    replacePrivateFile(this.path, this.seal(JSON.stringify(flow)));
    this.#known = flow;
  }
}
