/*
 * Feeds the probe one prepared response after another and checks whether the host then offers the
 * browser hand-off.
 */
import { session } from "electron";
import { expect, test, vi } from "vitest";
import { testHost } from "../../testing/host";
import { probeBrowserHandoff } from "./browser-handoff";

const json = { "content-type": "application/json; charset=utf-8" };

// The body `{"version":1}` is 13 bytes long. A missing length counts as 0 and passes, 1024 fails
// because the limit itself is excluded, and "many" becomes NaN, which is never smaller. The
// version "1" fails as a string.
test.each([
  ['{"version":1}', 200, json, true],
  ['{"version":1}', 200, { ...json, "content-length": "13" }, true],
  ['{"version":"1"}', 200, json, false],
  ["null", 200, json, false],
  ["<html>", 200, json, false],
  ['{"version":1}', 404, json, false],
  ['{"version":1}', 200, { "content-type": "text/plain" }, false],
  ['{"version":1}', 200, { ...json, "content-length": "1024" }, false],
  ['{"version":1}', 200, { ...json, "content-length": "many" }, false],
])("%s with status %d and %j: %j", async (body, status, headers, offered) => {
  const host = testHost();
  const partition = session.fromPartition("handoff");
  vi.mocked(partition.fetch).mockResolvedValueOnce(new Response(body, { status, headers }));
  await probeBrowserHandoff(host, partition);
  expect(host.browserHandoff).toBe(offered);
});
