/** Websites and apps that people sign in to with their account, and what each of them was allowed. */
import type { Service } from "../../service";

export interface SignInAppRecord {
  /** Also what the app calls itself by. */
  id: string;
  ownerId: string;
  name: string;
  redirectUris: readonly string[];
  /** As a digest: it is told once, and nobody can read it again. */
  secret: string;
  secretRotatedAt: number;
  createdAt: number;
  updatedAt: number;
}

/** Somebody has allowed an app something. Everything that the app holds of them ends with it. */
export interface GrantRecord {
  /** The app's and the user's. */
  id: string;
  appId: string;
  userId: string;
  scopes: readonly string[];
  createdAt: number;
  updatedAt: number;
}

/** What an app is sent back with, to trade it for tokens. */
export interface CodeRecord {
  /** The code's digest. */
  id: string;
  grantId: string;
  appId: string;
  scopes: readonly string[];
  redirectUri: string;
  /** The digest of what only the program that began the sign-in knows. */
  challenge: string | null;
  expiresAt: number;
  /** What it was traded for. */
  signInId: string | null;
}

export interface AppSignInRecord {
  id: string;
  grantId: string;
  appId: string;
  userId: string;
  scopes: readonly string[];
  /** The app has shown its secret, and must do so again. */
  hasSecret: boolean;
  /** Digests: the tokens themselves are only with the app. */
  accessToken: string;
  accessTokenExpiresAt: number;
  refreshToken: string;
  refreshTokenExpiresAt: number;
  /** What these were traded for. It stays good until one of them is used: their answer may have been lost. */
  earlierRefreshToken: string | null;
}

export function signInAppTables({ store }: Pick<Service, "store">) {
  const grants = store.largeTable<GrantRecord>("app_grants");
  const signIns = store.largeTable<AppSignInRecord>("app_sign_ins");
  return {
    apps: store.table<SignInAppRecord>("sign_in_apps"),
    codes: store.table<CodeRecord>("app_codes"),
    grants,
    grantsOf: grants.index("userId", "createdAt"),
    grantsTo: grants.index("appId"),
    signIns,
    signInsBy: signIns.index("grantId"),
    endingSignIns: signIns.index("refreshTokenExpiresAt"),
  };
}

export function removeGrant(service: Pick<Service, "store">, id: string): void {
  const { codes, grants, signInsBy } = signInAppTables(service);
  service.store.together(() => {
    grants.remove(id);
    codes.removeWhere(({ grantId }) => grantId === id);
    signInsBy.removeAll({ grantId: id });
  });
}

export function removeApp(service: Pick<Service, "store">, appId: string): void {
  const { apps, grantsTo } = signInAppTables(service);
  service.store.together(() => {
    apps.remove(appId);
    for (const { id } of grantsTo.list({ appId })) removeGrant(service, id);
  });
}

/** For an account that ends. */
export function forgetSignInApps(service: Pick<Service, "store">, userId: string): void {
  const { apps, grantsOf } = signInAppTables(service);
  for (const { id } of grantsOf.list({ userId })) removeGrant(service, id);
  for (const { id } of apps.listBy("ownerId", userId)) removeApp(service, id);
}
