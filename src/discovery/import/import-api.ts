/** The service reads the Discord server; this page never talks to Discord itself. */
import * as v from "valibot";
import {
  DiscordConnection,
  DiscordImport,
  DiscordImportItem,
  type DiscordImportOptions,
  DiscordPreview,
} from "../../../contract/communities/import-records";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import type { DiscordReturn } from "../../application/navigation/shell-dialogs";

const DiscordStatus = record({
  /** The service has a Discord application to ask with. */
  configured: v.boolean(),
  connections: v.array(DiscordConnection),
});
/**
 * Derived from the schema above, so the type and the check of the answer can't drift apart. Only
 * the type is exported.
 */
export type DiscordStatus = v.InferOutput<typeof DiscordStatus>;

export function fetchDiscordStatus({ api }: ApiOwner): Promise<DiscordStatus> {
  return api.json("GET", "/v1/discord/status", DiscordStatus);
}

/**
 * Makes sure that the text parses as a URL, not where it leads. `DiscordImportDialog` compares the
 * origin before it opens the address.
 */
const ConnectAnswer = record({ url: v.pipe(v.string(), v.url()) });

/** Gives the address at which the person lets the service in. */
export async function startDiscordConnect({ api }: ApiOwner): Promise<string> {
  return (await api.json("POST", "/v1/discord/connect", ConnectAnswer)).url;
}

const ConnectionAnswer = record({ connection: DiscordConnection });

/**
 * Takes the answer of a visit to Discord, whether it came through the browser's page or the
 * desktop app, and trades it for a connection that can be previewed and imported from.
 */
export async function completeDiscordConnect(
  { api }: ApiOwner,
  { code, state, guildId }: Omit<Extract<DiscordReturn, { kind: "connected" }>, "kind">,
): Promise<DiscordConnection> {
  // A `guildId` of null is left out instead of sent: code "abc", state "xyz" and null give a body
  // with just the first two, since spreading null adds nothing.
  const body = { code, state, ...(guildId && { guildId }) };
  return (await api.json("POST", "/v1/discord/callback", ConnectionAnswer, { body })).connection;
}

/** With `leave` the bot goes out of the Discord server, too. */
export async function disconnectDiscord(
  { api }: ApiOwner,
  connectionId: string,
  leave: boolean,
): Promise<void> {
  const place = path`/v1/discord/connections/${connectionId}`;
  // Turns false into null, so the query is given either true or null, never false.
  await api.call("DELETE", withQuery(place, { leave: leave || null }));
}

/** Without a community it is about a new one. */
export function previewDiscordImport(
  { api }: ApiOwner,
  connectionId: string,
  orgId: string | null,
): Promise<DiscordPreview> {
  const place = path`/v1/discord/connections/${connectionId}/preview`;
  return api.json("GET", withQuery(place, { orgId }), DiscordPreview);
}

const ImportAnswer = record({ import: DiscordImport });

/**
 * The destination is either the id of a community that exists or the name for a new one, such as {
 * name: "Owls" }. The import that comes back is then followed by its id.
 */
export async function startDiscordImport(
  { api }: ApiOwner,
  connectionId: string,
  destination: { orgId: string } | { name: string },
  options: DiscordImportOptions,
): Promise<DiscordImport> {
  const body = { connectionId, destination, options };
  return (await api.json("POST", "/v1/discord/imports", ImportAnswer, { body })).import;
}

/**
 * The totals and the items come in one answer, so following an import takes a single request per
 * look.
 */
const FollowedImport = record({ import: DiscordImport, items: v.array(DiscordImportItem) });
export type FollowedImport = v.InferOutput<typeof FollowedImport>;

export function fetchDiscordImport({ api }: ApiOwner, importId: string): Promise<FollowedImport> {
  return api.json("GET", path`/v1/discord/imports/${importId}`, FollowedImport);
}

/**
 * Nothing is read from the answer. The caller has to fetch the import again to see that it goes
 * on.
 */
export async function retryDiscordImport({ api }: ApiOwner, importId: string): Promise<void> {
  await api.call("POST", path`/v1/discord/imports/${importId}/retry`);
}
