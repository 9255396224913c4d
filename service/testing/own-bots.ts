/** Bots that a test's people have made, and their programs as far as requests go. */
import { vi } from "vitest";
import type { RunningService } from "../server";
import type { Reply } from "./client";
import type { Person } from "./people";
import { ask } from "./talk";

export interface TestBot {
  id: string;
  token: string;
}

export async function newBot(service: RunningService, maker: Person, name: string): Promise<TestBot> {
  const { bot, token } = await ask(service, maker, "POST /v2/developer/bots", { name });
  return { id: bot.id, token };
}

export async function asBot(
  service: RunningService,
  { token }: Pick<TestBot, "token">,
  route: string,
  body?: object,
): Promise<Reply> {
  const [method = "", path = ""] = route.split(" ");
  const headers = { "content-type": "application/json", authorization: `Bot ${token}` };
  const text = body && JSON.stringify(body);
  const response = await fetch(service.origin + path, { method, headers, body: text });
  const answer = await response.json();
  return { status: response.status, body: answer, code: answer.error?.code ?? null, retryAfter: null };
}

/** The next command that somebody runs. */
export async function nextInteraction(service: RunningService, bot: TestBot): Promise<Reply["body"]> {
  return vi.waitFor(
    async () => {
      const { body } = await asBot(service, bot, "GET /v2/bot/interactions?wait=5");
      const [interaction] = body.interactions;
      if (!interaction) throw new Error("Nobody has run a command");
      return interaction;
    },
    { timeout: 20_000 },
  );
}
