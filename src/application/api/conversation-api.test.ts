// @vitest-environment node
import { expect, it } from "vitest";
import { startLoopbackServer } from "../../testing/loopback-server";
import { ApiClient } from "./api";
import { listOrgChannels, requestToJoin } from "./conversation-api";

const conversation = {
  id: "c1",
  type: "DM",
  archived: false,
  createdAt: 1,
  updatedAt: 1,
  memberCount: 2,
  joined: true,
  canPost: true,
  canManage: false,
};

async function engineWith(answer: unknown) {
  const server = await startLoopbackServer((_request, response) => response.end(JSON.stringify(answer)));
  return {
    api: new ApiClient(server.base),
    requests: server.requests,
  };
}

it("joins a conversation, whose id stays one part of the path", async () => {
  const engine = await engineWith({ conversation });
  expect(await requestToJoin(engine, "a/b")).toMatchObject({ id: "c1" });
  expect(engine.requests).toMatchObject([{ method: "POST", path: "/v1/conversations/a%2Fb/join", body: "" }]);
});

it("lists archived channels only when asked", async () => {
  const engine = await engineWith({ channels: [conversation] });
  expect(await listOrgChannels(engine, "o1")).toHaveLength(1);
  await listOrgChannels(engine, "o1", true);
  expect(engine.requests.map((request) => request.path)).toEqual([
    "/v1/orgs/o1/channels",
    "/v1/orgs/o1/channels?includeArchived=true",
  ]);
});
