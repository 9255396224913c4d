import { expect, test } from "vitest";
import { tinyJpeg } from "../contract/pictures/testing/pictures";
import { request } from "./testing/client";
import { changesOf, fullCommunity } from "./testing/full-community";
import { newPerson } from "./testing/people";
import { startTestService } from "./testing/running";
import { expectWholeChanges } from "./testing/whole-changes";

test("all", async () => {
  const tried: unknown[] = []; const broken: string[] = [];
  const check = (name: string) => { try { expectWholeChanges(); } catch (e) { broken.push(`${name} ${e}`); } };
  {
    const service = await startTestService();
    const owner = await newPerson(service, "Owner");
    const first = await fullCommunity(service, owner);
    check("set up");
    const all = changesOf(first);
    const late = /ownership|DELETE .*members|bans|lock|timeout|voice-bans|DELETE \/v1\/conversations\/[^/]*$|DELETE .*categories|templates$|guest-policy|layout|PATCH .*members/;
    for (const [route, body] of [...all.filter(([r]) => !late.test(r)), ...all.filter(([r]) => late.test(r))]) {
      const { status, code } = await request(service.origin, route, body, owner.token);
      tried.push([status, code, route]);
      check(route);
    }
    await service.end();
  }
  const service = await startTestService();
  const owner = await newPerson(service, "Owner");
  const put = async (method: string, path: string, body: Uint8Array, type = "image/jpeg") => {
    const r = await fetch(service.origin + path, { method, body: method === "DELETE" ? undefined : body as never, headers: { authorization: `Bearer ${owner.token}`, "content-type": type } });
    tried.push([r.status, method, path]); check(path);
  };
  const second = await fullCommunity(service, owner);
  const org = `/v1/orgs/${second.orgId}`;
  for (const p of ["/v1/users/me/photo", "/v1/users/me/profile-banner", "/v1/users/me/avatar-media", `${org}/photo`, `${org}/banner`]) {
    await put("PUT", p, tinyJpeg(3) as never); await put("DELETE", p, new Uint8Array());
  }
  const more: [string, object?][] = [
    ["PATCH /v2/account", { name: "New Owner" }],
    ["PUT /v2/account/preferences", { selectedWorkspaceId: null }],
    ["DELETE /v2/account/key-backup"],
    [`PUT /v2/orgs/${second.orgId}/pins/${second.ids.pin}/holders/${second.member.userId}`],
    [`DELETE /v2/orgs/${second.orgId}/pins/${second.ids.pin}/holders/${second.member.userId}`],
    [`POST ${org}/templates/sync`], [`DELETE ${org}/templates`],
    [`PATCH /v1/categories/${second.ids.category}`, { name: "Renamed" }],
    [`DELETE /v1/conversations/${second.ids.room}/stage/speakers/${second.member.userId}`],
    ["POST /v2/auth/refresh", { refreshToken: owner.refreshToken }],
    [`POST /v1/discover/${second.orgId}/click`, {}],
  ];
  let token = owner.token;
  for (const [route, body] of more) {
    const { status, code, body: answer } = await request(service.origin, route, body, token);
    token = answer.accessToken ?? token;
    tried.push([status, code, route]); check(route);
  }
  await service.end();
  expect({ broken, failed: tried.filter(([s]: any) => s !== 200), count: tried.length }).toEqual({});
});
