/** Connects accounts elsewhere as a person would, at the stand-in's page. */
import type { RunningService } from "../server";
import type { Person } from "./people";
import { ask } from "./talk";

export interface Visit {
  name: string;
  decision?: "continue" | "cancel" | "take back" | "silence";
}

export async function startConnecting(
  service: RunningService,
  person: Person,
  provider: string,
): Promise<string> {
  const { url } = await ask(service, person, `POST /v2/connections/${provider}/start`);
  // As the host opens it for an app whose service runs on the same machine.
  return service.origin + new URL(url).pathname;
}

/** Opens the address in a browser of its own, and gives the cookie with which that goes on. */
export async function openSignIn(address: string): Promise<string> {
  const offered = await fetch(address);
  await offered.text();
  return offered.headers.get("set-cookie")?.split(";", 1).join() ?? "";
}

/** Gives the page that leads back. */
export async function decide(
  address: string,
  cookie: string,
  { name, decision = "continue" }: Visit,
): Promise<string> {
  const body = new URLSearchParams({ name, decision });
  return (await fetch(address, { method: "POST", headers: { cookie }, body })).text();
}

export async function connectAccount(
  service: RunningService,
  person: Person,
  provider: string,
  visit: Visit,
): Promise<string> {
  const address = await startConnecting(service, person, provider);
  return decide(address, await openSignIn(address), visit);
}
