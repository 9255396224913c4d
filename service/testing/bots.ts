/** The service's own bots in a test's community. */
import type { RunningService } from "../server";
import type { Person } from "./people";
import { ask, type TestCommunity } from "./talk";

type Community = Pick<TestCommunity, "orgId" | "owner">;

/** Gives the user as which it speaks. */
export async function turnOnBot(
  service: RunningService,
  { orgId, owner }: Community,
  key: string,
  settings?: object,
): Promise<string> {
  const place = `PUT /v1/orgs/${orgId}/official-bots/${key}`;
  if (settings) await ask(service, owner, place, { settings });
  const { bot } = await ask(service, owner, place, { enabled: true });
  return bot.userId;
}

/** What stands in a channel, the newest last. */
export async function textsIn(
  service: RunningService,
  reader: Person,
  channelId: string | undefined,
): Promise<string[]> {
  const { messages } = await ask(service, reader, `GET /v2/conversations/${channelId}/messages?limit=60`);
  return messages.map(({ payload }: { payload: { text: string } }) => payload.text).reverse();
}

export async function checksOf(service: RunningService, { orgId, owner }: Community, key: string) {
  return ask(service, owner, `GET /v1/orgs/${orgId}/official-bots/${key}/diagnostics`);
}
