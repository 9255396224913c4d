/** Lets Vantro into a Discord server as a person would, at the stand-in's page. */
import type { RunningService } from "../server";
import type { Person } from "./people";
import { ask } from "./talk";

/** Gives what the app gets back; null when the person has cancelled. */
export async function visitDiscord(service: RunningService, authorizeUrl: string, server: string | null) {
  const { pathname, search } = new URL(authorizeUrl);
  const address = service.origin + pathname + search;
  const offered = await (await fetch(address)).text();
  const id = server && new RegExp(`value="(\\d+)"[^>]*> ${server} `).exec(offered)?.[1];
  const body = new URLSearchParams(id ? { server: id, decision: "continue" } : { decision: "cancel" });
  const page = await (await fetch(address, { method: "POST", body })).text();
  const link = /href="(vantro:[^"]*)"/.exec(page)?.[1] ?? "";
  const fields = new URLSearchParams(new URL(link.replaceAll("&amp;", "&")).hash.slice(1));
  const code = fields.get("code");
  return code && { code, state: fields.get("state") ?? "", guildId: fields.get("guild_id") ?? "" };
}

export async function connectDiscord(service: RunningService, person: Person, server: string) {
  const { url } = await ask(service, person, "POST /v1/discord/connect");
  const result = await visitDiscord(service, url, server);
  const { connection } = await ask(service, person, "POST /v1/discord/callback", result || {});
  return connection;
}
