import { beforeEach, expect, test, vi } from "vitest";
import { tinyGif, tinyPng } from "../../../../contract/pictures/testing/pictures";

const bytes = vi.fn<(path: string) => Promise<Uint8Array<ArrayBuffer>>>();
const engine = { api: { bytes } };
const revoke = vi.fn();
let photos: typeof import("./photo");

beforeEach(async () => {
  vi.resetModules();
  vi.resetAllMocks();
  photos = await import("./photo");
  bytes.mockResolvedValue(new Uint8Array());
  let made = 0;
  vi.spyOn(URL, "createObjectURL").mockImplementation(() => `blob:${++made}`);
  vi.spyOn(URL, "revokeObjectURL").mockImplementation(revoke);
});

test("a picture is fetched once, and is there at once from then on", async () => {
  const first = photos.loadPhotoUrl(engine, "/photo", "user:1:1");
  expect(photos.cachedPhotoUrl("user:1:1")).toBeNull();
  expect(photos.loadPhotoUrl(engine, "/photo", "user:1:1")).toBe(first);
  expect(await first).toBe("blob:1");
  expect(photos.cachedPhotoUrl("user:1:1")).toBe("blob:1");
  expect(bytes).toHaveBeenCalledExactlyOnceWith("/photo");
});

test.each([
  [404, 1],
  [503, 2],
  [0, 2],
])("after a failure with status %i, two screens ask %i times", async (status, requests) => {
  const { ApiError } = await import("../../api/api");
  bytes.mockRejectedValue(new ApiError(status, "failed", "It failed."));
  expect(await photos.loadPhotoUrl(engine, "/photo", "user:1:1")).toBeNull();
  expect(await photos.loadPhotoUrl(engine, "/photo", "user:1:1")).toBeNull();
  expect(bytes).toHaveBeenCalledTimes(requests);
});

test.each([tinyPng(20_000), tinyGif(9000), tinyGif(1000, 1000, 2000)])(
  "a picture that would fill the memory isn't drawn, whoever let it in",
  async (picture) => {
    bytes.mockResolvedValue(picture);
    expect(await photos.loadPhotoUrl(engine, "/photo", "user:1:1")).toBeNull();
    expect(URL.createObjectURL).not.toHaveBeenCalled();
  },
);

test("the oldest of more than 300 pictures is given up", async () => {
  for (let id = 1; id <= 301; id++) await photos.loadPhotoUrl(engine, "/photo", `user:${id}:1`);
  await vi.waitFor(() => expect(revoke).toHaveBeenCalledExactlyOnceWith("blob:1"));
  expect([photos.cachedPhotoUrl("user:1:1"), photos.cachedPhotoUrl("user:2:1")]).toEqual([null, "blob:2"]);
});

test.each([
  ["GIF89a", "image/gif"],
  ["RIFF1234WEBP", "image/webp"],
  ["\x89PNG\r\n\x1a\n", "image/png"],
  ["\xff\xd8\xff\xe0", "image/jpeg"],
  ["RIFF1234WAVE", "image/jpeg"],
])("%j is %s", (start, type) => {
  expect(photos.sniffPhotoMime(Uint8Array.from(start, (letter) => letter.charCodeAt(0)))).toBe(type);
});
