/*
 * Takes community expressions from upload to removal between two live accounts, then tests the
 * caches for pictures and GIFs on engines with canned answers. The first test uses a served page,
 * so lists, messages and reactions really pass from one member to the other. The others count
 * requests and watch object URLs being made and revoked, to show that loads are shared, failures
 * are retried and memory is given back.
 */
import sharp from "sharp";
import { expect, onTestFinished, test, vi } from "vitest";
import { toExpressionRef } from "../../../contract/messages/expression-rules";
import { servePage } from "../../application/account/testing/served-page";
import { ApiError } from "../../application/api/api";
import { newRequestId } from "../../application/api/request-id";
import type { Engine } from "../../application/engine/engine";
import { sendText } from "../../application/engine/messages/compose";
import { react } from "../../application/engine/messages/own-changes";
import { openConversation } from "../../application/engine/messages/windows";
import { acceptInvite, createStandardInvite } from "../../community/invitations/invitations-api";
import { createOrg } from "../../community/org-api";
import { makeEngine } from "../../testing/engine";
import { liveAccount } from "../../testing/two-people";
import { fetchGifStatus, fetchGifs, loadGifMedia } from "../gifs/gifs";
import {
  deleteExpression,
  fetchCommunityExpressions,
  renameExpression,
  uploadExpression,
} from "./expression-lists";
import { clearExpressionPictures, loadExpressionImage, sha256Hex } from "./expression-pictures";

const page = servePage();

test("what one member uploads, another sees in messages and as a reaction, until it is removed", async () => {
  const { engine: ada } = await liveAccount(page.service, "Ada");
  const { engine: ben, userId } = await liveAccount(page.service, "Ben");
  const club = { name: "Club", description: "", kind: "community", template: "friends" } as const;
  const { id: orgId } = await createOrg(ada, club, newRequestId());
  // Ben has to join first: the lists and the conversation checked below are those of a member.
  await acceptInvite(ben, await createStandardInvite(ada, orgId));
  const bytes = await sharp({ create: { width: 8, height: 8, channels: 4, background: "red" } })
    .png()
    .toBuffer();
  const dot = await uploadExpression(ada, orgId, "emoji", "dot", new Uint8Array(bytes));
  // The expected hash is taken from the bytes before the upload cleans them, so this also shows
  // that a plain PNG comes through unchanged.
  expect(dot.sha256).toBe(await sha256Hex(new Uint8Array(bytes)));
  // Forces a reload each time; otherwise Ben's cached list could answer and hide what Ada has
  // changed.
  const namesFor = async (engine: Engine) =>
    (await fetchCommunityExpressions(engine, orgId, true)).expressions.map(({ name }) => name);
  expect(await namesFor(ben)).toEqual(["dot"]);

  const inGeneral = ({ state }: Engine) =>
    Object.values(state.get().conversations).find(
      ({ orgId: its, name }) => its === orgId && name === "general",
    );
  // The new community's conversations reach Ben's state some time after he has joined, so this
  // waits for them instead of reading once.
  await vi.waitFor(() => expect(inGeneral(ben)).toBeDefined());
  const id = inGeneral(ben)?.id ?? "";
  // Both open the conversation before anything is sent, since messageFor looks through the message
  // items in each engine's own state.
  for (const engine of [ada, ben]) await openConversation(engine, id);
  await sendText(ada, id, "Look :dot:", { rich: { customEmoji: [toExpressionRef(dot)] } });
  const messageFor = ({ state }: Engine) =>
    state.get().messages[id]?.items.find(({ text }) => text === "Look :dot:");
  const arrived = await vi.waitUntil(() => messageFor(ben));
  // Takes id and hash from the message as it arrived, so Ben loads the picture by what was sent
  // and not by Ada's record.
  const [used] = arrived.rich?.customEmoji ?? [];
  expect(await loadExpressionImage(ben, used?.id ?? "", used?.sha256 ?? "")).toMatch(/^blob:/);
  await react(ben, arrived, ":dot:");
  // Reactions are keyed by the shortcode, with the ids of those who reacted; Ada sees Ben's.
  await vi.waitFor(() => expect(messageFor(ada)?.reactions).toEqual({ ":dot:": [userId] }));

  await renameExpression(ada, dot, "point");
  expect(await namesFor(ben)).toEqual(["point"]);
  await deleteExpression(ada, dot);
  expect(await namesFor(ben)).toEqual([]);

  const { provider } = await fetchGifStatus(ben);
  const [gif] = (await fetchGifs(ben, "coffee")).results;
  expect(provider).not.toBeNull();
  expect(await loadGifMedia(ben, gif?.gif.url ?? "")).toMatch(/^blob:/);
});

const PICTURE = "GET /v1/expressions/emj_1/image";
const bytes = new Uint8Array([1, 2, 3]);

test("a picture that isn't the one that was meant is never shown, and one that failed is asked for again", async () => {
  // The first answer is a network failure. It must not stay in the cache, or the later loads would
  // get null without asking.
  const engine = await makeEngine({ answers: { [PICTURE]: new ApiError(0, "network", "Offline") } });
  const hash = await sha256Hex(bytes);
  expect(await loadExpressionImage(engine, "emj_1", hash)).toBeNull();
  engine.answers[PICTURE] = () => new Response(bytes);
  // The bytes arrive but don't have this hash, so the result is null. The hash is part of the
  // cache key, so this doesn't block the loads with the right one.
  expect(await loadExpressionImage(engine, "emj_1", "0".repeat(64))).toBeNull();
  // Both start before either is awaited, so the second finds the first still pending and gets the
  // same promise.
  const [one, other] = [
    loadExpressionImage(engine, "emj_1", hash),
    loadExpressionImage(engine, "emj_1", hash),
  ];
  expect(await one).toMatch(/^blob:/);
  expect(await other).toBe(await one);
  // One request that failed, one whose hash didn't match, and one shared by the last two loads.
  expect(engine.requests).toHaveLength(3);
});

test("with the caches all object URLs go, also the one of a picture that is still on its way", async () => {
  // The spies still call through, so real object URLs are made and revoked while the calls are
  // counted.
  const made = vi.spyOn(URL, "createObjectURL");
  const revoked = vi.spyOn(URL, "revokeObjectURL");
  // Registered before anything can fail, so the spies don't leak into the tests that follow.
  onTestFinished(() => void vi.restoreAllMocks());
  const engine = await makeEngine({ answers: { [PICTURE]: () => new Response(bytes) } });
  const url = await loadExpressionImage(engine, "emj_1", "");
  clearExpressionPictures(engine);
  expect(revoked).toHaveBeenCalledWith(url);
  // The cache is cleared while this load is under way. When its bytes arrive the entry is gone, so
  // it returns null without making a URL that nobody would revoke.
  const late = loadExpressionImage(engine, "emj_1", "");
  clearExpressionPictures(engine);
  expect(await late).toBeNull();
  // The one call belongs to the first load.
  expect(made).toHaveBeenCalledTimes(1);
});

test("of 201 GIFs the first gives its object URL back", async () => {
  const revoked = vi.spyOn(URL, "revokeObjectURL");
  onTestFinished(() => void vi.restoreAllMocks());
  const engine = await makeEngine({ answers: { "GET /v1/gifs/media": () => new Response(bytes) } });
  const first = await loadGifMedia(engine, "https://gif.test/0");
  // Together with the first this makes 200 GIFs, numbered 0 to 199, and none has been given back
  // yet. Number 200 is the 201st and pushes out the oldest.
  for (let number = 1; number < 200; number++) await loadGifMedia(engine, `https://gif.test/${number}`);
  expect(revoked).not.toHaveBeenCalledWith(first);
  await loadGifMedia(engine, "https://gif.test/200");
  // Waits, as the URL may be revoked a little after the load has resolved.
  await vi.waitFor(() => expect(revoked).toHaveBeenCalledWith(first));
});

test("a GIF whose answer breaks off is asked for again", async () => {
  // The response itself arrives; the error comes when its body is read, which a rejected request
  // wouldn't cover.
  const broken = new ReadableStream({ pull: (body) => body.error(new TypeError("Failed to fetch")) });
  // Handed out in order, the broken one first. The second load succeeds only if it asks again
  // instead of reusing the null.
  const answers = [new Response(broken), new Response(bytes)];
  const engine = await makeEngine({ answers: { "GET /v1/gifs/media": () => answers.shift() } });
  const load = () => loadGifMedia(engine, "https://gif.test/broken");
  expect(await load()).toBeNull();
  expect(await load()).toMatch(/^blob:/);
});
