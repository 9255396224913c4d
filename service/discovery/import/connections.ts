/** Which Discord servers somebody has shown to be theirs. What they signed in with there is forgotten at once. */
import * as v from "valibot";
import { DISCORD_ORIGIN } from "../../../contract/deployment";
import { DAY_MS, MINUTE_MS } from "../../../contract/time/durations";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import type { Routes } from "../../router";
import { matchesDigest, newId, newToken } from "../../secrets";
import type { Service } from "../../service";
import { interruptImports } from "./import-records";
import { OTHER_SERVERS } from "./servers";

/**
 * One attempt to connect, from leaving for Discord until the answer is redeemed. Code and server
 * are null at first, and the callback refuses an attempt without a code.
 */
interface AuthorizationRecord {
  /** The state that comes back with the answer. */
  id: string;
  /**
   * Who set out. Nobody else can redeem the answer.
   */
  userId: string;
  expiresAt: number;
  /** The code's digest, once Discord has given one. */
  code: string | null;
  guildId: string | null;
}

/**
 * A user's proof for one server. It isn't deleted when it runs out: connectionsOf leaves it out
 * from then on, and everything here that looks for a connection goes through there.
 */
export interface ConnectionRecord {
  id: string;
  userId: string;
  guildId: string;
  guildName: string;
  verifiedAt: number;
  expiresAt: number;
}

const AUTHORIZATION_MS = 10 * MINUTE_MS;
const CONNECTION_MS = 7 * DAY_MS;
/** The stand-in takes any. */
const CLIENT_ID = "100000";

/**
 * The server may be left out. If it is sent, it must be the one the authorization was given for.
 */
const returnBody = v.object({ code: v.string(), state: v.string(), guildId: v.optional(v.string()) });

export function authorizationTable({ store }: Pick<Service, "store">) {
  return store.table<AuthorizationRecord>("discord_authorizations");
}

function connectionTable({ store }: Pick<Service, "store">) {
  return store.table<ConnectionRecord>("discord_connections");
}

/**
 * Connecting stores a state, the callback turns it into a connection, and disconnecting takes that
 * away along with the imports that need it.
 */
export function connectionRoutes(service: Service): Routes {
  const authorizations = authorizationTable(service);
  const connections = connectionTable(service);
  return {
    "GET /v1/discord/status": (call) => {
      const { user } = signedInUser(service, call);
      return { configured: true, connections: connectionsOf(service, user.id).map(describe) };
    },

    "POST /v1/discord/connect": (call) => {
      const { user } = signedInUser(service, call);
      const now = service.now();
      const state = newToken();
      service.store.together(() => {
        // Clears out everybody's expired attempts, not just this user's, so that those never
        // finished don't pile up.
        authorizations.removeWhere(({ expiresAt }) => expiresAt <= now);
        const expiresAt = now + AUTHORIZATION_MS;
        authorizations.put({ id: state, userId: user.id, expiresAt, code: null, guildId: null });
      });
      return { url: authorizeAddress(service, state) };
    },

    "POST /v1/discord/callback": async (call) => {
      // This is the only wait in the handler. Everything from reading the state to removing it
      // then runs without a break, so two requests with the same state can't both redeem it.
      const { code, state, guildId } = await call.json(returnBody);
      const { user } = signedInUser(service, call);
      const known = authorizations.get(state);
      // At the exact moment of expiry the attempt no longer counts, which agrees with the clearing
      // above.
      const isTheirs = known?.userId === user.id && known.expiresAt > service.now();
      const isProven = known?.code && matchesDigest(code, known.code);
      const server = OTHER_SERVERS.get(known?.guildId ?? "");
      // A wrong user, a late answer, a wrong code and a wrong server all get the same refusal,
      // which doesn't say what was amiss. The state stays, so a wrong guess doesn't spoil the
      // attempt for the person who holds the right answer.
      if (!isTheirs || !isProven || !server || (guildId ?? server.id) !== server.id) {
        throw new ApiFailure(
          403,
          "invalid_return",
          "That connection couldn't be checked. Connect Discord again.",
        );
      }
      if (!server.isManaged) {
        // The answer was genuine, so it is used up here too, although no connection comes of it.
        authorizations.remove(state);
        const message = `You need to own ${server.name}, or have Manage Server there.`;
        throw new ApiFailure(403, "not_managed", message);
      }
      // Connecting again while the old connection still holds keeps its id and starts another
      // seven days. Once it has run out it isn't found here, and a new id is given.
      const before = connectionsOf(service, user.id).find((connection) => connection.guildId === server.id);
      const verifiedAt = service.now();
      // In one, so that a state is never used up without a connection, nor left to be used again
      // beside one.
      const connection = service.store.together(() => {
        authorizations.remove(state);
        return connections.put({
          id: before?.id ?? newId("dsc"),
          userId: user.id,
          guildId: server.id,
          guildName: server.name,
          verifiedAt,
          expiresAt: verifiedAt + CONNECTION_MS,
        });
      });
      return { connection: describe(connection) };
    },

    "DELETE /v1/discord/connections/:connection": (call) => {
      const { user } = signedInUser(service, call);
      // Fails before anything is changed if the connection is unknown, expired or somebody else's.
      const { id, guildId } = connectionOf(service, user.id, call.param("connection"));
      // Together, so that no import is left running for a connection that is gone.
      service.store.together(() => {
        connections.remove(id);
        interruptImports(service, user.id, guildId);
      });
      return { ok: true, botLeft: call.url.searchParams.get("leave") === "true" };
    },
  };
}

/**
 * Discord is told to send people back to the first of the configured web origins, whichever one
 * they came from.
 */
function authorizeAddress({ webOrigins: [webOrigin] }: Service, state: string): string {
  const query = new URLSearchParams({
    client_id: CLIENT_ID,
    response_type: "code",
    redirect_uri: `${webOrigin}/discord/callback`,
    scope: "bot identify guilds",
    state,
  });
  return `${DISCORD_ORIGIN}/oauth2/authorize?${query}`;
}

/** The latest first. */
export function connectionsOf(service: Service, userId: string): ConnectionRecord[] {
  return connectionTable(service)
    .listBy("userId", userId)
    .filter(({ expiresAt }) => expiresAt > service.now())
    .sort((one, other) => other.verifiedAt - one.verifiedAt);
}

/**
 * Searches only among the user's own live connections, so a foreign id gets the same 404 as one
 * that never was.
 */
export function connectionOf(service: Service, userId: string, id: string): ConnectionRecord {
  const connection = connectionsOf(service, userId).find((known) => known.id === id);
  if (connection) return connection;
  throw new ApiFailure(
    404,
    "not_connected",
    "That Discord server isn't connected any more. Connect it again.",
  );
}

/**
 * Takes out the user and passes on the rest, so any field added to the record will be sent as
 * well.
 */
function describe({ userId: _, ...connection }: ConnectionRecord) {
  return connection;
}

/** For an account that ends. */
export function forgetConnections(service: Service, userId: string): void {
  // Attempts that were never finished carry the user's id too, so both tables have to be cleared.
  for (const table of [authorizationTable(service), connectionTable(service)]) {
    table.removeWhere((record) => record.userId === userId);
  }
}
