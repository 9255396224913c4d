/*
 * Runs `buildDataExport` on an engine filled with made-up records and reads the resulting Blob
 * back as JSON. One channel holds a message for each case that the export treats differently.
 */
import { expect, it } from "vitest";
import { ME, makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, knownUsers, makeConversation, makeOrg, makeUser } from "../../testing/records";
import { buildDataExport } from "./data-export";

it("holds what this browser can read, oldest first, under the names that people have", async () => {
  const engine = await makeEngine({
    state: {
      orgs: [makeOrg("o1", { name: "Windowsill Club" })],
      users: knownUsers(makeUser("anna")),
      conversations: byId(makeConversation("c1", { type: "CHANNEL", name: "general", orgId: "o1" })),
    },
  });
  // The key and hash are here so that the test can show they are left out.
  const file = { id: "f1", name: "fern.png", size: 12, mime: "image/png", key: "the key", hash: "its hash" };
  // Stored with the latest first, so the expected order proves the sorting.
  await engine.store.putMessages([
    makeMessage("last", 4000, { senderUserId: "who left", text: "", attachments: [file as never] }),
    makeMessage("first", 1000, { senderUserId: ME.userId, text: "Hello" }),
    makeMessage("gone", 1500, { deleted: true }),
    makeMessage("locked", 1600, { kind: "undecryptable" }),
    makeMessage("call", 2000, { kind: "call", text: "inner words" }),
  ]);
  // A fixed time makes `exportedAt` predictable.
  const text = await (await buildDataExport(engine, new Date(0))).text();
  const document = JSON.parse(text);
  expect(document).toMatchObject({ exportedAt: "1970-01-01T00:00:00.000Z", account: null, profile: null });
  expect(document.conversations).toMatchObject([{ name: "general", community: "Windowsill Club" }]);
  // Three of the five remain: the deleted and the undecryptable one are dropped, and the call
  // loses its text.
  expect(document.conversations[0].messages).toEqual([
    { at: "1970-01-01T00:00:01.000Z", from: "you", text: "Hello" },
    { at: "1970-01-01T00:00:02.000Z", from: "anna", call: true },
    {
      at: "1970-01-01T00:00:04.000Z",
      from: "who left",
      text: "",
      files: [{ name: "fern.png", size: 12, type: "image/png" }],
    },
  ]);
  // Searches the whole raw text, so the key would be found under any field.
  expect(text).not.toContain("the key");
});
