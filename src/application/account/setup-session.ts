/** The account's session while this browser is being set up. It is never stored, and it ends with the page. */
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { refresh } from "../api/account-sign-in-api";
import { ApiClient, type ApiCredentials, ApiError, type ApiOwner } from "../api/api";
import { type SessionEnd, sessionEndOf } from "./session-end";

export class SetupGrantSession implements ApiCredentials, ApiOwner {
  readonly api: ApiClient;
  private current: SessionGrant;
  private ended: SessionEnd | null = null;
  private refreshing: Promise<boolean> | null = null;

  constructor(
    readonly base: string,
    grant: SessionGrant,
    private readonly onEnded: (reason: SessionEnd) => void = () => {},
  ) {
    this.current = grant;
    this.api = new ApiClient(base, this);
  }

  /** The newest grant: a refresh replaces it as a whole. */
  get grant(): SessionGrant {
    return this.current;
  }

  get endedBecause(): SessionEnd | null {
    return this.ended;
  }

  token(): string {
    return this.current.accessToken;
  }

  async reauthenticate(): Promise<boolean> {
    if (this.ended) return false;
    this.refreshing ??= this.refresh().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  private async refresh(): Promise<boolean> {
    try {
      this.current = await refresh(this, this.current.refreshToken);
      return true;
    } catch (error) {
      if (error instanceof ApiError && error.status === 401) {
        this.ended = sessionEndOf(error);
        this.onEnded(this.ended);
      }
      return false;
    }
  }
}
