import * as v from "valibot";
import { describe, expect, it } from "vitest";
import { CollectibleCatalogPage } from "../../contract/people/collectible-records";
import { UserProfile, UserSummary } from "../../contract/people/people-records";
import { tinyGif, tinyJpeg } from "../../contract/pictures/testing/pictures";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, openDirect, say } from "../testing/talk";

const service = await serviceForFile();
/** Ada and Ben write to each other; Cleo knows neither. */
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const cleo = await newPerson(service, "Cleo");
await say(service, ada, await openDirect(service, ada, ben), "Hello");

const refused = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token).then(({ status, code }) => [status, code]);

async function profileAs(viewer: Person, person: Person) {
  return v.parse(UserProfile, (await ask(service, viewer, `GET /v1/users/${person.userId}`)).user);
}

async function sendPicture(person: Person, path: string, bytes: Uint8Array): Promise<number> {
  const headers = { authorization: `Bearer ${person.token}`, "content-type": "application/octet-stream" };
  const body = new Uint8Array(bytes);
  return (await fetch(service.origin + path, { method: "PUT", headers, body })).status;
}

async function pictureAs(viewer: Person, path: string): Promise<number> {
  const headers = { authorization: `Bearer ${viewer.token}` };
  return (await fetch(service.origin + path, { headers })).status;
}

const JPEG = tinyJpeg(1);

describe("the own profile", () => {
  it("reaches the pages of those who know the person", async () => {
    const page = await listen(service, ben);
    const stranger = await listen(service, cleo);
    await ask(service, ada, "PATCH /v1/users/me", {
      statusText: " At sea ",
      pronouns: "she",
      displayName: "Ada L.",
    });
    expect(await page.next("user.updated")).toMatchObject({ userId: ada.userId });
    expect(await profileAs(ben, ada)).toMatchObject({
      displayName: "Ada L.",
      statusText: "At sea",
      pronouns: "she",
    });
    expect(stranger.heard("user.updated")).toEqual([]);
    await Promise.all([page.close(), stranger.close()]);
  });

  it("doesn't overwrite what another device has changed; a pause is no change", async () => {
    const { profileRevision: baseProfileRevision } = (await ask(service, ada, "GET /v1/users/me")).user;
    await ask(service, ada, "PATCH /v1/users/me", { notificationsPausedUntil: Date.now() + 60_000 });
    await ask(service, ada, "PATCH /v1/users/me", { baseProfileRevision, aboutMe: "First" });
    const late = await refused(ada, "PATCH /v1/users/me", { baseProfileRevision, aboutMe: "Second" });
    expect(late).toEqual([409, "stale_profile"]);
    expect((await profileAs(ben, ada)).aboutMe).toBe("First");
  });

  it.each([
    [{ birthday: "2001-02-29" }, "invalid_birthday"],
    [{ birthday: "199001-02" }, "invalid_birthday"],
    [{ phone: "030 123456" }, "invalid_phone"],
    [{ username: "Ben" }, "username_taken"],
    [{ username: "a b" }, "invalid_username"],
    [{ links: [{ label: "Site", url: "javascript:alert(1)//.x" }] }, "invalid_request"],
    [{ displayName: "  " }, "invalid_request"],
  ])("refuses %j", async (change, code) => {
    expect((await refused(ada, "PATCH /v1/users/me", change))[1]).toBe(code);
  });

  it("takes a birthday without its year, and a status back when its time is over: then the bio is there again", async () => {
    const statusExpiresAt = Date.now() + 60_000;
    await ask(service, ada, "PATCH /v1/users/me", { statusText: "I like numbers", statusEmoji: "🧮" });
    await ask(service, ada, "PATCH /v1/users/me", { statusText: "Back soon", statusExpiresAt });
    const body = { birthday: "--02-29", statusText: "Lunch", statusExpiresAt };
    expect((await ask(service, ada, "PATCH /v1/users/me", body)).user.birthday).toBe("--02-29");
    await service.pass(61_000);
    const page = await listen(service, ben);
    expect(await profileAs(ben, ada)).toMatchObject({ statusText: "I like numbers", statusEmoji: "🧮" });
    await page.close();
    // Also when it is taken back before its time, but not when it is the bio that is taken away.
    const none = { statusText: null, statusEmoji: null, statusExpiresAt: null };
    const again = { ...body, statusExpiresAt: statusExpiresAt + 120_000 };
    await ask(service, ada, "PATCH /v1/users/me", again);
    const taken = async () => (await ask(service, ada, "PATCH /v1/users/me", none)).user;
    expect(await taken()).toMatchObject({ statusText: "I like numbers", statusExpiresAt: null });
    expect(await taken()).toMatchObject(none);
  });

  it("keeps a new bio longer than the status before it", async () => {
    const statusExpiresAt = Date.now() + 60 * 60_000;
    const status = { statusText: "Lunch", statusEmoji: "🥪", statusExpiresAt };
    await ask(service, ada, "PATCH /v1/users/me", status);
    const saved = async (statusText: string) =>
      (await ask(service, ada, "PATCH /v1/users/me", { statusText, firstName: "Ada" })).user;
    expect(await saved("Lunch")).toMatchObject(status);
    expect(await saved("I like numbers")).toMatchObject({ statusEmoji: null, statusExpiresAt: null });
  });
});

describe("privacy", () => {
  it.each([
    ["everyone", true, true],
    ["contacts", true, false],
    ["nobody", false, false],
  ])("shows %s what is theirs", async (audience, toContact, toStranger) => {
    await sendPicture(ada, "/v1/users/me/photo", JPEG);
    await ask(service, ada, "PATCH /v1/users/me", { firstName: "Augusta", aboutMe: "Numbers" });
    const settings = { photo: audience, bio: audience, name: audience, lastSeen: audience };
    await ask(service, ada, "PUT /v1/users/me/privacy", settings);
    for (const [viewer, isShown] of [
      [ben, toContact],
      [cleo, toStranger],
    ] as const) {
      const { photoRev, aboutMe, firstName, lastSeenAt } = await profileAs(viewer, ada);
      const seen = [photoRev, aboutMe, firstName, lastSeenAt].map((value) => value !== null);
      expect(seen).toEqual([isShown, isShown, isShown, isShown]);
      expect(await pictureAs(viewer, `/v1/users/${ada.userId}/photo`)).toBe(isShown ? 200 : 404);
    }
    await ask(service, ada, "PUT /v1/users/me/privacy", {
      photo: "everyone",
      bio: "everyone",
      lastSeen: "everyone",
    });
  });

  it("keeps people out of searches by their number and name", async () => {
    await ask(service, ada, "PATCH /v1/users/me", { phone: "+49 (30) 123-4567" });
    const byPhone = async () =>
      (await ask(service, cleo, "GET /v1/users/by-phone?phone=%2B49301234567")).user;
    const byName = async (words: string) =>
      (await ask(service, cleo, `GET /v1/users/search?q=${words}`)).users.length;
    expect([await byPhone(), await byName("ad"), await byName("@ada")]).toEqual([null, 0, 1]);
    await ask(service, ada, "PUT /v1/users/me/privacy", {
      findByPhone: "everyone",
      findByUsername: "contacts",
    });
    expect([(await byPhone())?.id, await byName("ada")]).toEqual([ada.userId, 0]);
  });

  it("doesn't hand out the pictures of groups as those of people", async () => {
    const body = { name: "Two of us", memberIds: [ben.userId] };
    const { conversation } = await ask(service, ada, "POST /v1/conversations/group", body);
    expect(await sendPicture(ada, `/v1/conversations/${conversation.id}/photo`, JPEG)).toBe(200);
    expect(await pictureAs(cleo, `/v1/users/${conversation.id}/photo`)).toBe(404);
  });
});

it("shows a blocked person the name alone, and tells them nothing", async () => {
  const dora = await newPerson(service, "Dora");
  const emil = await newPerson(service, "Emil");
  const talk = await openDirect(service, dora, emil);
  await say(service, dora, talk, "Hello");
  const emilsPage = await listen(service, emil);
  await sendPicture(dora, "/v1/users/me/photo", JPEG);
  await ask(service, dora, "PATCH /v1/users/me", { statusText: "Home", pronouns: "she" });
  await ask(service, dora, "PUT /v1/users/me/profile-style", { nameColors: ["#ff0000"] });
  await ask(service, dora, "POST /v1/blocks", { userId: emil.userId });
  const page = await listen(service, dora);
  // Three changes of hers, and then the block.
  await expect.poll(() => emilsPage.heard("user.updated").length).toBe(4);

  const seen = await profileAs(emil, dora);
  expect(seen).toMatchObject({ username: "dora", displayName: "Dora", online: false, lastSeenAt: null });
  expect([seen.photoRev, seen.statusText, seen.pronouns, seen.profileStyle]).toEqual([
    null,
    null,
    null,
    null,
  ]);
  expect(await pictureAs(emil, `/v1/users/${dora.userId}/photo`)).toBe(404);
  expect(await ask(service, emil, "POST /v1/connections", { userId: dora.userId })).toEqual({
    state: "pending",
  });
  expect((await ask(service, dora, "GET /v1/connections")).incoming).toEqual([]);
  expect((await ask(service, emil, "GET /v1/users/search?q=dora")).users).toHaveLength(1);

  // What she changes, reads and writes from now on.
  const heard = () => emilsPage.heard("user.updated").length;
  await ask(service, dora, "PATCH /v1/users/me", { statusText: "Better" });
  const upTo = Date.now() + 1000;
  await say(service, emil, talk, "Are you angry?");
  await say(service, dora, talk, { type: "read", upTo });
  page.send({ t: "typing", c: talk, on: true });
  for (const open of [page, emilsPage]) {
    open.send({ t: "ping" });
    await open.next("pong");
  }
  // In the queue there was only her first word.
  expect([heard(), emilsPage.heard("typing"), emilsPage.heard("queue").length]).toEqual([4, [], 1]);
  await Promise.all([page.close(), emilsPage.close()]);
});

it("hides who wants to be invisible, and since when", async () => {
  const page = await listen(service, ada);
  expect(await profileAs(ben, ada)).toMatchObject({ online: true, presence: "online" });
  await ask(service, ada, "PUT /v1/users/me/presence", { mode: "invisible", until: null });
  const { lastSeenAt } = await profileAs(ben, ada);
  await service.pass(120_000);
  await ask(service, ada, "PATCH /v1/users/me", { statusText: "Not here" });
  expect(await profileAs(ben, ada)).toMatchObject({ online: false, presence: "offline", lastSeenAt });
  expect((await ask(service, ada, "GET /v1/users/me")).user.presenceMode).toBe("invisible");
  await ask(service, ada, "PUT /v1/users/me/presence", { mode: "auto", until: null });
  expect(await profileAs(ben, ada)).toMatchObject({ online: true });
  await page.close();
});

it("tells others when the time is over for which somebody wanted to be invisible", async () => {
  const [page, bens] = [await listen(service, ada), await listen(service, ben)];
  const until = Date.now() + 60 * 60_000;
  await ask(service, ada, "PUT /v1/users/me/presence", { mode: "invisible", until });
  const lastOfAda = () => bens.heard("presence").findLast(({ userId }) => userId === ada.userId);
  await expect.poll(lastOfAda).toMatchObject({ online: false });
  await service.pass(60 * 60_000);
  await expect.poll(lastOfAda).toMatchObject({ online: true, presence: "online" });
  await Promise.all([page.close(), bens.close()]);
  await service.pass(-60 * 60_000);
});

it("counts nobody as there who hides it", async () => {
  const { orgId } = await newCommunity(service, ben, "Nell");
  const page = await listen(service, ben);
  const online = async () => (await ask(service, ben, `GET /v1/orgs/${orgId}/lobby`)).community.onlineCount;
  expect(await online()).toBe(1);
  await ask(service, ben, "PUT /v1/users/me/privacy", { lastSeen: "nobody" });
  expect(await online()).toBe(0);
  await ask(service, ben, "PUT /v1/users/me/privacy", { lastSeen: "everyone" });
  await page.close();
});

describe("the look", () => {
  it("sets the fields of a worn collectible, and takes it off when one is set by hand", async () => {
    const style = async (patch: object) => {
      await ask(service, ben, "PUT /v1/users/me/profile-style", patch);
      return (await profileAs(ada, ben)).profileStyle;
    };
    const { styleRevision } = await ask(service, ben, "GET /v2/users/me/profile-customization");
    const slots = { baseStyleRevision: styleRevision, slots: { "name-effect": "honey-name" } };
    expect(await refused(ben, "PATCH /v2/users/me/profile-customization", slots)).toEqual([403, "not_owned"]);
    await ask(service, ben, "POST /v2/users/me/profile-collectibles/honey-name/claim");
    const { profileStyle } = await ask(service, ben, "PATCH /v2/users/me/profile-customization", slots);
    expect(profileStyle).toMatchObject({ nameEffect: "shimmer", nameColors: ["#fbbf24", "#ea580c"] });
    expect(await refused(ben, "PATCH /v2/users/me/profile-customization", slots)).toEqual([
      409,
      "stale_style",
    ]);
    expect((await style({ nameFont: "pixel" }))?.collectibles).toHaveLength(1);
    expect(await style({ nameColors: ["#00ff00"] })).toMatchObject({ collectibles: [], nameFont: "pixel" });
  });

  it.each([
    [{ decoration: "not-there" }, 404],
    [{ shownBadge: "bug-hunter" }, 403],
    [{ nameColors: ["red"] }, 400],
    [{ tagOrgId: "org_unknown" }, 404],
  ])("refuses %j", async (patch, status) => {
    expect((await refused(ben, "PUT /v1/users/me/profile-style", patch))[0]).toBe(status);
  });

  it("wears a community's tag for as long as the person belongs to it", async () => {
    const { orgId, members } = await newCommunity(service, ada, "Finn");
    const [finn = ben] = members;
    await ask(service, ada, `PATCH /v1/orgs/${orgId}`, { tag: "MAKE" });
    await ask(service, finn, "PUT /v1/users/me/profile-style", { tagOrgId: orgId });
    expect((await profileAs(ada, finn)).tag).toMatchObject({ orgId, text: "MAKE" });
    expect((await profileAs(ada, finn)).mutualCommunities).toMatchObject([{ id: orgId }]);
    await ask(service, finn, "POST /v2/orgs/leave", { orgIds: [orgId] });
    expect((await profileAs(ada, finn)).tag).toBeNull();
  });
});

it("keeps moving avatars of the right form", async () => {
  expect(await sendPicture(ben, "/v1/users/me/avatar-media", JPEG)).toBe(400);
  expect(await sendPicture(ben, "/v1/users/me/avatar-media", tinyGif(2000))).toBe(400);
  expect(await sendPicture(ben, "/v1/users/me/avatar-media", tinyGif(64))).toBe(200);
  expect((await profileAs(ada, ben)).avatarMedia).toMatchObject({ kind: "gif" });
  const clip = Buffer.concat([Buffer.alloc(4), Buffer.from("ftypisom"), Buffer.alloc(20)]);
  expect(await sendPicture(ben, "/v1/users/me/avatar-media", clip)).toBe(200);
  expect((await profileAs(ada, ben)).avatarMedia).toMatchObject({ kind: "video" });
  expect(await pictureAs(ada, `/v1/users/${ben.userId}/avatar-media`)).toBe(200);
});

it("connects two people when both want it", async () => {
  const page = await listen(service, cleo);
  const ownList = async (person: Person) => await ask(service, person, "GET /v1/connections");
  expect(await ask(service, ada, "POST /v1/connections", { username: "Cleo" })).toEqual({ state: "pending" });
  await page.next("connections.updated");
  const [asked] = (await ownList(cleo)).incoming;
  expect(v.parse(UserSummary, asked.user).id).toBe(ada.userId);
  expect(await ask(service, cleo, "POST /v1/connections", { userId: ada.userId })).toEqual({
    state: "accepted",
  });
  expect((await ownList(ada)).connected).toMatchObject([{ id: cleo.userId }]);
  await ask(service, cleo, `DELETE /v1/connections/${ada.userId}`);
  expect(await ownList(ada)).toEqual({ connected: [], incoming: [], outgoing: [] });
  await page.close();
});

it("suggests people from one's communities who want to be", async () => {
  const { owner, members } = await newCommunity(service, await newPerson(service, "Gina"), "Hugo", "Ivy");
  const [hugo = owner, ivy = owner] = members;
  const suggested = async () =>
    (await ask(service, hugo, "GET /v2/people/suggested")).people.map(
      ({ user }: { user: { username: string } }) => user.username,
    );
  expect((await suggested()).sort()).toEqual(["gina", "ivy"]);
  await ask(service, owner, "PUT /v1/users/me/messaging", { suggestable: false });
  await ask(service, hugo, "POST /v1/connections", { userId: ivy.userId });
  expect(await suggested()).toEqual([]);
});

it("lets people draw decorations for others, and take them back", async () => {
  const send = async (bytes: Uint8Array<ArrayBuffer>) => {
    const headers = { authorization: `Bearer ${ada.token}` };
    const path = `${service.origin}/v2/decorations?name=Ring&original=true`;
    const answer = await fetch(path, { method: "POST", headers, body: new Uint8Array(bytes) });
    return { status: answer.status, body: await answer.json() };
  };
  expect((await send(tinyGif(100))).status).toBe(400);
  const { submission } = (await send(tinyGif(256))).body;
  expect(submission).toMatchObject({ name: "Ring", status: "pending" });
  const wear = { decoration: submission.id };
  expect((await refused(ben, "PUT /v1/users/me/profile-style", wear))[0]).toBe(404);
  const page = await listen(service, ben);
  await service.pass(61_000);
  expect(await page.next("user.updated")).toMatchObject({ userId: ada.userId });
  await page.close();
  await ask(service, ben, "PUT /v1/users/me/profile-style", wear);
  expect((await ask(service, ada, "GET /v2/decorations/mine")).submissions).toMatchObject([
    { status: "approved", wearers: 1 },
  ]);
  expect(await profileAs(ben, ada)).toMatchObject({
    decorationArtist: true,
    pins: [{ id: "artist", kind: "vantro", name: "Artist" }],
  });
  expect((await fetch(`${service.origin}/v2/pins/artist/image`)).status).toBe(200);
  await ask(service, ada, "PUT /v1/users/me/profile-style", { shownBadge: "artist" });
  await ask(service, ada, `DELETE /v2/decorations/mine/${submission.id}`);
  expect((await profileAs(ben, ada)).profileStyle?.shownBadge).toBeNull();
  expect((await profileAs(ada, ben)).profileStyle?.decoration).toBeNull();
});

it("leads through the collection page by page", async () => {
  const page = async (query: string) =>
    v.parse(
      CollectibleCatalogPage,
      await ask(service, cleo, `GET /v2/profile-collectibles?category=avatar-frame&${query}`),
    );
  const first = await page("limit=2");
  const second = await page(`limit=2&after=${first.next}`);
  expect([first.items.length, second.items.length, second.next]).toEqual([2, 1, null]);
  const assetId = first.items[0]?.recipe.assetId;
  const still = await fetch(`${service.origin}/v2/profile-collectibles/assets/${assetId}/poster.webp`);
  expect([still.status, still.headers.get("content-type")]).toEqual([200, "image/svg+xml"]);
  expect(await still.text()).not.toContain("animate");
});
