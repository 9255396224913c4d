import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { tinyGif, tinyJpeg, tinyPng } from "../contract/pictures/testing/pictures";
import { OTHER_SERVERS, type OtherServer } from "./discovery/import/servers";
import { connectDiscord } from "./testing/discord";
import { newPerson } from "./testing/people";
import { serviceForFile } from "./testing/running";
import { listen } from "./testing/socket";
import { ask, newCommunity } from "./testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const { orgId: org, channels } = await newCommunity(service, ada);
const webhooks = `/v1/orgs/${org}/channels/${Object.values(channels)[0]}/webhooks`;
const { webhook } = await ask(service, ada, `POST ${webhooks}`, { name: "News" });
const { conversation: group } = await ask(service, ada, "POST /v1/conversations/group", {
  name: "Two of us",
  memberIds: [ben.userId],
});

await ask(service, ada, `PUT /v1/orgs/${org}/official-bots/helper`, { enabled: true });

const proof = new URLSearchParams({
  platform: "youtube",
  channelName: "Ada",
  link: "https://youtube.com/@ada",
  bioLineConfirmed: "true",
});

test.each([
  "PUT /v1/users/me/photo",
  "PUT /v1/users/me/avatar-media",
  "PUT /v1/users/me/profile-banner",
  `PUT /v1/orgs/${org}/photo`,
  `PUT /v1/orgs/${org}/banner`,
  `PUT /v1/conversations/${group.id}/photo`,
  `PUT ${webhooks}/${webhook.id}/avatar`,
  `PUT /v1/orgs/${org}/official-bots/helper/avatar`,
  `POST /v1/orgs/${org}/expressions?kind=emoji&name=large`,
  `POST /v1/orgs/${org}/expressions?kind=sticker&name=large`,
  `POST /v2/orgs/${org}/pins?name=Large`,
  "POST /v2/decorations?name=Large",
  `POST /v2/creators/verification?${proof}`,
])("no picture that fills the memory of others comes in by %s", async (route) => {
  const [method, path] = route.split(" ");
  const headers = { authorization: `Bearer ${ada.token}` };
  for (const body of [tinyPng(20_000), tinyGif(20_000), tinyJpeg(20_000), tinyGif(1000, 1000, 2000)]) {
    const answer = await fetch(service.origin + path, { method, headers, body });
    expect([answer.status, (await answer.json()).error]).toMatchObject([400, { code: "invalid_picture" }]);
  }
});

test("and none by an import, which says so", async () => {
  const [known] = [...OTHER_SERVERS.values()].filter(({ isManaged }) => isManaged);
  const icon = Buffer.from(tinyPng(20_000));
  const emojis = [{ id: "e1", name: "large", picture: Buffer.from(tinyGif(9000)) }];
  const large = { ...known, icon, emojis, roles: [], categories: [] };
  vi.spyOn(OTHER_SERVERS, "get").mockReturnValue(large as OtherServer);
  const { id: connectionId } = await connectDiscord(service, ada, known?.name ?? "");
  const options = { icon: true, roles: true, rolePermissions: false, channels: true, emojis: true };
  const body = { connectionId, destination: { orgId: org }, options };
  const { id } = (await ask(service, ada, "POST /v1/discord/imports", body)).import;
  const items = async () => {
    // Whoever comes sets off what is due.
    await (await listen(service, ada)).close();
    return (await ask(service, ada, `GET /v1/discord/imports/${id}`)).items;
  };
  await expect.poll(items).toMatchObject([
    { status: "failed", note: "That picture is larger than 1024 pixels." },
    { status: "failed", note: "That picture is larger than 1024 pixels." },
  ]);
});

describe("large ones", () => {
  const LARGE = 600 * 1024;
  const clipOf = (letter: string) => Buffer.from(`....ftypisom${letter.repeat(LARGE)}`);
  const place = `/v1/users/${ada.userId}/avatar-media`;
  const headers = { authorization: `Bearer ${ada.token}` };
  const files = () => {
    const folder = join(service.data, "pictures");
    return existsSync(folder) ? readdirSync(folder) : [];
  };
  const put = async (body: Buffer, path = "/v1/users/me/avatar-media") => {
    const sent = { method: "PUT", headers, body: new Uint8Array(body) };
    return (await fetch(service.origin + path, sent)).status;
  };
  const shown = async () => {
    const answer = await fetch(service.origin + place, { headers });
    expect(answer.headers.get("content-type")).toBe("video/mp4");
    return Buffer.from(await answer.arrayBuffer());
  };

  test("lie beside the records, and leave nothing when they go", async () => {
    expect(await put(clipOf("a"))).toBe(200);
    expect(await put(clipOf("b"))).toBe(200);
    expect(clipOf("b").equals(await shown())).toBe(true);
    await expect.poll(files).toHaveLength(1);
    // Too many pixels, and too many bytes for a picture that somebody sent to a community which isn't theirs.
    const wide = Buffer.concat([tinyGif(20_000), Buffer.alloc(LARGE)]);
    expect(await put(wide, "/v1/users/me/profile-banner")).toBe(400);
    expect(await put(Buffer.concat([tinyGif(64), Buffer.alloc(LARGE)]), "/v1/orgs/unknown/photo")).toBe(404);
    expect(files()).toHaveLength(1);
    await service.restart();
    expect(clipOf("b").equals(await shown())).toBe(true);
    await ask(service, ada, "DELETE /v1/users/me/avatar-media");
    await expect.poll(files).toEqual([]);
  });
});
