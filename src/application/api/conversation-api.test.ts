// @vitest-environment node
import { expect, it, vi } from "vitest";
import { startLoopbackServer } from "../../testing/loopback-server";
import { ApiClient } from "./api";
import { joinConversation, listOrgChannels, openDirectConversation } from "./conversation-api";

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
    ensureConversation: vi.fn(async () => null),
    refreshAll: vi.fn(async () => {}),
  };
}

it("opens a direct conversation, also one that can't be seen any more", async () => {
  const engine = await engineWith({ conversation });
  expect(await openDirectConversation(engine, "u1")).toBe("c1");
  expect(engine.requests).toMatchObject([
    { method: "POST", path: "/v1/conversations/dm", body: '{"userId":"u1"}' },
  ]);
  expect(engine.ensureConversation).toHaveBeenCalledWith("c1");
});

it("refreshes after joining, but not when the answer was no conversation", async () => {
  const engine = await engineWith({ conversation });
  await joinConversation(engine, "a/b");
  expect(engine.requests).toMatchObject([{ method: "POST", path: "/v1/conversations/a%2Fb/join", body: "" }]);
  expect(engine.refreshAll).toHaveBeenCalledOnce();

  const failing = await engineWith({ conversation: { ...conversation, type: "SPACE" } });
  await expect(joinConversation(failing, "c1")).rejects.toMatchObject({ code: "decode" });
  expect(failing.refreshAll).not.toHaveBeenCalled();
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
