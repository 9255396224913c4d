/*
 * Tests emoji, stickers and GIFs over HTTP against one running service that all tests share. Each
 * test about expressions makes its own community with Ada as the one who sets it up, so names and
 * limits don't get in each other's way. Uploads go through a helper that reports refusals as
 * values, while most other calls use the shared testing helpers. The GIF test needs no community
 * and follows results from search to the picture itself.
 */
import { createHash } from "node:crypto";
import sharp from "sharp";
import * as v from "valibot";
import { expect, test } from "vitest";
import { ExpressionList } from "../../contract/communities/expression-records";
import { validExpressionRef } from "../../contract/messages/expression-rules";
import { isAllowedGifUrl } from "../../contract/messages/references";
import { request } from "../testing/client";
import { expectOk, newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, post, say, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
/** 20 pixels each way. */
const picture = await sharp({ create: { width: 20, height: 20, channels: 4, background: "#8b7cf6" } })
  .png()
  .toBuffer();

/**
 * Sends the picture as the raw body, with kind and name in the query. A refusal isn't thrown: it
 * comes back as status and code with expression undefined, so a test can compare several of them.
 */
async function upload(
  person: Person,
  { orgId }: TestCommunity,
  name: string,
  kind = "emoji",
  body = picture,
) {
  const response = await fetch(`${service.origin}/v1/orgs/${orgId}/expressions?kind=${kind}&name=${name}`, {
    method: "POST",
    headers: { authorization: `Bearer ${person.token}` },
    body: new Uint8Array(body),
  });
  const answer = await response.json();
  return { status: response.status, code: answer.error?.code, expression: answer.expression };
}

/**
 * Gives the whole response, because one caller needs the bytes and another only the status.
 */
const shown = (person: Person, id: string) =>
  fetch(`${service.origin}/v1/expressions/${id}/image`, {
    headers: { authorization: `Bearer ${person.token}` },
  });

test("what a manager adds is in the list, in messages, and gone once it is removed", async () => {
  const community = await newCommunity(service, ada, "Mona", "Max");
  const [mona, max] = community.members as [Person, Person];
  // Mona is a plain member otherwise, so it is this role that lets her add, rename and remove.
  await newRole(service, community, "Artists", ["expressions.manage"], mona);
  // Max listens before the upload, so the event that it causes can't be missed.
  const page = await listen(service, max);
  const { expression } = await upload(mona, community, "sprout");
  // The check has to hand back the very object it was given, which shows that the service's answer
  // fits the rules for references in messages.
  expect(validExpressionRef(expression)).toBe(expression);
  expect(expression).toMatchObject({ animated: false, size: picture.length, createdBy: mona.userId });
  await page.next("org.updated");
  const list = () => ask(service, max, `GET /v1/orgs/${community.orgId}/expressions`);
  expect(v.parse(ExpressionList, await list()).expressions).toMatchObject([{ name: "sprout" }]);

  // Sam isn't in the community and still gets the picture, whose bytes have to match the announced
  // hash.
  const stranger = await newPerson(service, "Sam");
  const bytes = Buffer.from(await (await shown(stranger, expression.id)).arrayBuffer());
  expect(createHash("sha256").update(bytes).digest("hex")).toBe(expression.sha256);
  const { general = "" } = community.channels;
  const { id, orgId, name, sha256 } = expression;
  const customEmoji = [{ id, orgId, name, sha256 }];
  await say(service, max, general, { type: "text", text: ":sprout:", customEmoji });
  // The same emoji under another community's id. The rest of the reference is unchanged, so it is
  // the wrong owner that gets the message refused.
  const elsewhere = [{ ...customEmoji[0], orgId: "org_other" }];
  const foreign = await post(service, max, general, {
    type: "text",
    text: ":sprout:",
    customEmoji: elsewhere,
  });
  expect(foreign.code).toBe("external_emoji_not_allowed");

  await ask(service, mona, `PATCH /v1/expressions/${id}`, { name: "leaf" });
  expect((await list()).expressions[0].name).toBe("leaf");
  await ask(service, mona, `DELETE /v1/expressions/${id}`);
  expect((await list()).expressions).toEqual([]);
  // Removing takes away the picture as well as the entry in the list, even for a member.
  expect((await shown(max, id)).status).toBe(404);
  await page.close();
});

test("only managers change a community's emoji, and only to what fits", async () => {
  const community = await newCommunity(service, ada, "Nils");
  const [nils] = community.members as [Person];
  const { expression } = await upload(ada, community, "taken");
  const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>');
  // In the order of the expected statuses: a member without the right, somebody from outside, a
  // name in use, a name that is too short, an SVG with a script, and too many bytes. The last is
  // the good picture with 262,144 bytes added, so its beginning is still a proper PNG.
  const refused = [
    await upload(nils, community, "mine"),
    await upload(await newPerson(service, "Stranger"), community, "mine"),
    await upload(ada, community, "taken"),
    await upload(ada, community, "A"),
    await upload(ada, community, "script", "emoji", svg),
    await upload(ada, community, "large", "emoji", Buffer.concat([picture, Buffer.alloc(262_144)])),
  ];
  expect(refused.map(({ status }) => status)).toEqual([403, 404, 409, 400, 400, 413]);
  // Renaming has its own route, so it is checked separately that a member without the right can't
  // use it.
  const renamed = await request(
    service.origin,
    `PATCH /v1/expressions/${expression.id}`,
    { name: "mine" },
    nils.token,
  );
  expect(renamed.status).toBe(403);
  // Uses up the room for stickers one by one, so that the next one meets the limit. The names
  // differ, so none is refused as taken.
  for (let number = 0; number < 20; number++) await upload(ada, community, `sticker_${number}`, "sticker");
  expect((await upload(ada, community, "one_more", "sticker")).code).toBe("limit_reached");
});

test("GIFs are found by their words, page by page, and may be sent", async () => {
  const search = (q: string) => ask(service, ada, "POST /v1/gifs/search", { q });
  // Half a word is enough: "coff" finds "coffee" in the title.
  expect((await search("coff")).results).toMatchObject([{ title: "Pipkin needs coffee" }]);
  // What stands in the picture.
  expect((await search("yay")).results).toMatchObject([{ title: "Pipkin jumps for joy" }]);
  // Finding nothing is an empty list and not an error.
  expect((await search("no such gif")).results).toEqual([]);
  const first = await ask(service, ada, "POST /v1/gifs/trending", {});
  // The next of one page is the pos of the following one, and null marks the end. The GIFs thus
  // have to fit on exactly two pages.
  const second = await ask(service, ada, "POST /v1/gifs/trending", { pos: first.next });
  expect(second.next).toBeNull();
  const all = [...first.results, ...second.results];
  // A set drops repeats, so equal sizes mean that no GIF stands on both pages.
  expect(new Set(all.map(({ id }) => id)).size).toBe(all.length);
  const { provider } = await ask(service, ada, "GET /v1/gifs/status");
  for (const { gif } of all) {
    expect(isAllowedGifUrl({ provider, url: gif.url })).toBe(true);
    // The picture is fetched through the service, with the GIF's own address as a parameter. It is
    // encoded so that its special characters don't break the query.
    const address = `${service.origin}/v1/gifs/media?src=${encodeURIComponent(gif.url)}`;
    const response = await fetch(address, { headers: { authorization: `Bearer ${ada.token}` } });
    const { width, height, pages = 1 } = await sharp(await response.arrayBuffer()).metadata();
    // The real picture has to have the size that the list announced, and more than one page means
    // that it is animated. Without a page count, 1 is assumed and the check fails.
    expect([width, height, pages > 1]).toEqual([gif.width, gif.height, true]);
  }
  await expectOk(request(service.origin, "GET /v1/gifs/status", null, ada.token));
});
