/**
 * The signed-in account's tokens, kept usable. A refresh token works once, so only one refresh runs at a time: in
 * this page, and by a shared lock among all pages of the session.
 */
import type { SessionGrant } from "../../../contract/accounts/account-records";
import type { SessionTokens } from "../../../desktop/shared/bridge";
import { refresh } from "../api/account-sign-in-api";
import { ApiClient, type ApiCredentials, ApiError, type ApiOwner } from "../api/api";
import { type SessionEnd, sessionEndOf } from "./session-end";
import { type TokenVault, tokensFromSession } from "./token-vault";

/** Tokens that another page stored are taken over only when they last longer than this. */
const TOKEN_REUSE_MARGIN = 60_000;

export class AccountSession implements ApiCredentials {
  private readonly service: ApiOwner;
  private tokens: SessionTokens | null = null;
  /** The vault failed to take the tokens in memory: what it holds is spent. */
  private unsaved = false;
  /** Counts sign-ins, refreshes and sign-outs, so that a late answer notices that it was overtaken. */
  private changes = 0;
  private refreshing: Promise<boolean> | null = null;
  private suspended = false;

  constructor(
    apiBase: string,
    private readonly vault: TokenVault,
    private readonly onEnded: (reason: SessionEnd) => void,
  ) {
    // Without credentials, so that a refresh never asks this session for a token.
    this.service = { api: new ApiClient(apiBase) };
  }

  /** May have expired: the service's 401 tells. */
  token(): string | null {
    return this.tokens?.accessToken ?? null;
  }

  get sessionId(): string | null {
    return this.tokens?.sessionId ?? null;
  }

  /** Fails when the tokens can't be stored; this page can use them all the same. */
  async adopt(grant: SessionGrant): Promise<void> {
    const tokens = tokensFromSession(grant);
    this.changes += 1;
    this.tokens = tokens;
    this.unsaved = true;
    await this.vault.save(tokens);
    if (this.tokens === tokens) this.unsaved = false;
  }

  async forget(): Promise<void> {
    this.changes += 1;
    this.tokens = null;
    this.unsaved = false;
    await this.vault.clear();
  }

  /** Whether the session can still be continued, as far as this browser knows. */
  async restorable(): Promise<boolean> {
    const tokens = this.tokens ?? (await this.vault.load());
    return tokens !== null && tokens.refreshTokenExpiresAt > Date.now();
  }

  async reauthenticate(): Promise<boolean> {
    if (this.suspended) return false;
    this.refreshing ??= this.refresh().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  /** No refresh runs from here on until `resume`, and the page may go. */
  async suspend(): Promise<void> {
    this.suspended = true;
    await this.refreshing?.catch(() => {});
    // The last chance: without them the next page has to ask for the password.
    if (this.unsaved && this.tokens) await this.vault.save(this.tokens).catch(() => {});
  }

  resume(): void {
    this.suspended = false;
  }

  private async refresh(): Promise<boolean> {
    const known = this.tokens ?? (await this.vault.load());
    // Somebody may have signed in while the vault was read.
    if (!known) return this.tokens !== null || this.end("session_ended");
    const refresh = () => this.refreshStored(known.refreshToken);
    // Not every browser has named locks.
    const locks: LockManager | undefined = globalThis.navigator?.locks;
    return locks ? locks.request(`vantro-session-refresh:${known.sessionId}`, refresh) : refresh();
  }

  private async refreshStored(knownRefreshToken: string): Promise<boolean> {
    const { changes } = this;
    // Another page may have refreshed while this one waited for its turn.
    const newest = this.unsaved ? this.tokens : await this.vault.load();
    if (this.changes !== changes) return this.tokens !== null;
    if (!newest) return this.end("session_ended");
    const isNew = !this.tokens || newest.refreshToken !== knownRefreshToken;
    if (isNew && newest.accessTokenExpiresAt - Date.now() > TOKEN_REUSE_MARGIN) {
      this.tokens = newest;
      return true;
    }
    const answer = await refresh(this.service, newest.refreshToken).catch((error: Error) => error);
    // Signed in again or signed out meanwhile: the answer belongs to the session before.
    if (this.changes !== changes) return this.tokens !== null;
    if (!(answer instanceof Error)) {
      return this.adopt(answer).then(
        () => true,
        () => false,
      );
    }
    if (!(answer instanceof ApiError) || answer.status !== 401) return false;
    // Tokens that resist are refused again at the next start.
    await this.forget().catch(() => {});
    return this.end(sessionEndOf(answer));
  }

  private end(reason: SessionEnd): false {
    this.tokens = null;
    this.onEnded(reason);
    return false;
  }
}
