import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DeviceTest } from "./device-test";

class FakeStream {
  track = Object.assign(new EventTarget(), { stop: vi.fn() });
  getTracks() {
    return [this.track];
  }
}

const getUserMedia = vi.fn();
const events = { onStart: vi.fn(), onEnd: vi.fn(), onLost: vi.fn() };
const video = { srcObject: null, play: vi.fn(async () => {}) };
const preview = video as unknown as HTMLVideoElement;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia } });
  getUserMedia.mockImplementation(async () => new FakeStream());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

test("a camera shows for ten seconds, then it is free again", async () => {
  const camera = new FakeStream();
  getUserMedia.mockResolvedValue(camera);
  await new DeviceTest(events).start("camera", preview);
  expect(getUserMedia).toHaveBeenCalledWith({ video: true });
  expect(preview.srcObject).toBe(camera);
  vi.advanceTimersByTime(9999);
  expect(events.onEnd).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(camera.track.stop).toHaveBeenCalledOnce();
  expect(preview.srcObject).toBeNull();
  expect(events.onEnd).toHaveBeenCalledOnce();
});

test("another test ends the one before, and a device that opens too late is closed at once", async () => {
  const test = new DeviceTest(events);
  const [first, late] = [new FakeStream(), new FakeStream()];
  getUserMedia.mockResolvedValueOnce(first);
  await test.start("camera", preview);
  let open = (_stream: FakeStream) => {};
  getUserMedia.mockReturnValueOnce(
    new Promise<FakeStream>((resolve) => {
      open = resolve;
    }),
  );
  const started = test.start("microphone", preview);
  expect(first.track.stop).toHaveBeenCalledOnce();
  test.stop();
  open(late);
  expect(await started).toBe(false);
  expect(late.track.stop).toHaveBeenCalledOnce();
  expect(events.onStart).toHaveBeenCalledOnce();
});

test("an unplugged device ends its test", async () => {
  const stream = new FakeStream();
  getUserMedia.mockResolvedValue(stream);
  await new DeviceTest(events).start("microphone", null);
  stream.track.dispatchEvent(new Event("ended"));
  expect(events.onLost).toHaveBeenCalledOnce();
  expect(events.onEnd).toHaveBeenCalledOnce();
});

test("a camera that can't be shown is closed, with the reason", async () => {
  const stream = new FakeStream();
  getUserMedia.mockResolvedValue(stream);
  video.play.mockRejectedValueOnce(new Error("The picture can't be shown."));
  await expect(new DeviceTest(events).start("camera", preview)).rejects.toThrow(
    "The picture can't be shown.",
  );
  expect(stream.track.stop).toHaveBeenCalledOnce();
});
