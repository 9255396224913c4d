import { afterEach, expect, test, vi } from "vitest";
import { Store } from "../../store/store";
import { request } from "../../testing/client";
import { newPerson } from "../../testing/people";
import { editRecords } from "../../testing/records";
import { serviceForFile } from "../../testing/running";
import { ask, newCommunity, say } from "../../testing/talk";

/** While it rests, the service seems to be stopped before it gets to anything that it does behind its answers. */
const work = { rests: false };
const { inPieces } = Store.prototype;
vi.spyOn(Store.prototype, "inPieces").mockImplementation(async function (this: Store, piece) {
  if (!work.rests) await inPieces.call(this, piece);
});

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const { orgId } = await newCommunity(service, ada);

const long = (word: string) => `${word} ${"公園へ散歩に行きました。".repeat(100)}`;
const send = (channelId: string, text: string) => say(service, ada, channelId, text);
const edit = (channelId: string, target: string, text: string) =>
  say(service, ada, channelId, { type: "edit", target, text });

async function found(word: string): Promise<string[]> {
  const { messages } = await ask(service, ada, `GET /v2/messages/search?q=${word}`);
  return messages.map(({ payload }: { payload: { text: string } }) => payload.text.split(" ", 1)[0]);
}

/** Gives the words that are kept then. */
async function finishWork(): Promise<string[]> {
  const left: { words?: string[] } = {};
  const look = () =>
    editRecords(service.data, (store) => {
      const isDue = store.table("due_words").find(() => true) !== undefined;
      left.words = isDue ? undefined : store.largeTable<{ id: string }>("words").index("id").ids({});
    });
  await expect.poll(() => service.restart(look).then(() => left.words)).toBeDefined();
  return (left.words ?? []).map((id) => id.split(" ")[1] ?? "");
}

/** Each in a channel of its own, with a long message about kumquats that has its words already. */
const ROADS: [string, (channelId: string, target: string) => Promise<unknown>, string[]][] = [
  ["is sent", (channelId) => send(channelId, long("quinces")), ["quinces", "kumquats"]],
  ["is edited", (channelId, target) => edit(channelId, target, long("quinces")), ["quinces"]],
  ["becomes short", (channelId, target) => edit(channelId, target, "quinces"), ["quinces"]],
  [
    "is edited twice",
    async (channelId, target) => {
      await edit(channelId, target, long("persimmons"));
      await edit(channelId, target, "quinces");
    },
    ["quinces"],
  ],
  [
    "is deleted right after it was sent",
    async (channelId) => {
      const target = await send(channelId, long("persimmons"));
      await say(service, ada, channelId, { type: "delete", target });
    },
    ["kumquats"],
  ],
  ["is deleted", (channelId, target) => say(service, ada, channelId, { type: "delete", target }), []],
  [
    "is brought by an older client",
    (conversationId) => {
      const payload = { type: "text", text: long("quinces") };
      const item = { id: "old-message", conversationId, senderUserId: ada.userId, cls: "message", payload };
      return ask(service, ada, "POST /v2/messages/import", { items: [{ ...item, sentAt: 5, serverTs: 5 }] });
    },
    ["kumquats", "quinces"],
  ],
  [
    "goes with its channel",
    (channelId) => ask(service, ada, `DELETE /v1/conversations/${channelId}`, { confirmName: "talk" }),
    [],
  ],
];

afterEach(() => {
  work.rests = false;
});

test.each(ROADS)(
  "a long message that %s is found as it stands, before its words are known and after",
  async (_, act, left) => {
    const body = { name: "talk", kind: "PUBLIC", autoJoin: true };
    const { channel } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, body);
    const target = await send(channel.id, long("kumquats"));
    await finishWork();
    work.rests = true;
    await act(channel.id, target);
    const findAll = async () =>
      (await Promise.all(["quinces", "kumquats", "persimmons"].map(found))).flat().sort();
    expect(await findAll()).toEqual([...left].sort());
    work.rests = false;
    const words = await finishWork();
    expect(await findAll()).toEqual([...left].sort());
    const kept = words.filter((word) => /quinces|kumquats|persimmons/.test(word));
    expect(kept.sort()).toEqual([...left].sort());
    // Unless that was it.
    await request(
      service.origin,
      `DELETE /v1/conversations/${channel.id}`,
      { confirmName: "talk" },
      ada.token,
    );
  },
);
