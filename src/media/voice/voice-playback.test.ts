/*
 * Drives a fresh `VoicePlaybackStore` over one fake audio element and checks which message holds
 * the player, where it stands and what it says of a failure. The fake loads nothing by itself: a
 * test calls `loaded` and `reach` to send the events to which the store listens. What the store
 * did is then read from its snapshot, from `positionOf` and from the fields of the fake.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { VoicePlaybackStore } from "./voice-playback";

/** A player whose file is known as soon as the test says so. */
class FakeAudio extends EventTarget {
  src = "";
  currentTime = 0;
  playbackRate = 1;
  readyState = 0;
  ended = false;
  paused = true;
  refusal: DOMException | null = null;
  /**
   * The refusal comes as a rejected promise, as with a real element, so the store learns of it
   * after `play` has returned.
   */
  play = vi.fn(async () => {
    this.paused = false;
    if (this.refusal) throw this.refusal;
  });
  pause = () => {
    this.paused = true;
    this.dispatchEvent(new Event("pause"));
  };
  /**
   * Falls back to knowing no file, so a jump after a switch has to wait for `loaded` again.
   */
  removeAttribute = () => {
    this.src = "";
    this.readyState = 0;
    this.currentTime = 0;
  };
  load = () => {};
  /**
   * A ready state of 1 is HAVE_METADATA, the least at which the store sets `currentTime`.
   */
  loaded() {
    this.readyState = 1;
    this.dispatchEvent(new Event("loadedmetadata"));
  }
  reach(seconds: number) {
    this.currentTime = seconds;
    this.dispatchEvent(new Event("timeupdate"));
  }
}

let audio: FakeAudio;
let player: VoicePlaybackStore;
beforeEach(() => {
  audio = new FakeAudio();
  // The store makes its element once and keeps it, so both messages of a test share this `audio`.
  player = new VoicePlaybackStore(() => audio as unknown as HTMLAudioElement);
});

test("one voice at a time: another one stops the first, which goes on later where it was", () => {
  player.play("a", "blob:a");
  audio.loaded();
  audio.reach(12);
  player.play("b", "blob:b");
  audio.loaded();
  expect(player.snapshot()).toMatchObject({ key: "b", status: "playing", positionMs: 0 });
  expect(audio.currentTime).toBe(0);

  // The switch finds 12000 ms remembered for "a", but the element knows no file yet; the place is
  // applied as 12 seconds by `loaded`.
  player.play("a", "blob:a");
  expect(player.positionOf("a")).toBe(12_000);
  audio.loaded();
  expect(audio.currentTime).toBe(12);

  audio.dispatchEvent(new Event("ended"));
  expect(player.snapshot()).toMatchObject({ status: "idle", positionMs: 0 });
  // The end has set the place to 0, so releasing leaves nothing to remember.
  player.release("a");
  expect(player.positionOf("a")).toBe(0);
});

test("a message waits for its file, unless the user has changed their mind", () => {
  player.toggle("a", null);
  expect(player.snapshot().status).toBe("loading");
  // The second toggle turns "loading" into "paused", which is why the address that follows starts
  // nothing.
  player.toggle("a", null);
  player.provide("a", "blob:a");
  expect(audio.play).not.toHaveBeenCalled();
  player.toggle("a", null);
  // An address for "b" is ignored while "a" is the one that waits.
  player.provide("b", "blob:b");
  player.provide("a", "blob:a");
  expect(player.snapshot()).toMatchObject({ key: "a", status: "playing" });
});

test("a jump before the file is known is kept, and the speed holds for all messages", () => {
  player.seek("a", 5000);
  player.play("a", "blob:a");
  // The later jump replaces the 5000 ms with which `play` began, since neither has reached the
  // element.
  player.seek("a", 7000);
  player.cycleRate();
  audio.loaded();
  expect(audio).toMatchObject({ currentTime: 7, playbackRate: 1.5 });
  player.play("b", "blob:b");
  expect(audio.playbackRate).toBe(1.5);
});

test("only the latest attempt says why it failed", async () => {
  audio.refusal = new DOMException("", "NotAllowedError");
  player.play("a", "blob:a");
  // Both attempts are refused, but the first is outdated once "b" begins, so the failure shown
  // belongs to "b".
  player.play("b", "blob:b");
  await vi.waitFor(() => expect(player.snapshot().status).toBe("paused"));
  expect(player.snapshot()).toMatchObject({
    key: "b",
    failed: "Playback was blocked. Click play again.",
  });
});

test("the oldest of 201 remembered places is forgotten", () => {
  // Counts 0 to 200 make 201 keys: storing "v200" pushes out "v0", and "v1" stays.
  for (let count = 0; count <= 200; count++) player.seek(`v${count}`, 1000);
  expect([player.positionOf("v0"), player.positionOf("v1")]).toEqual([0, 1000]);
});
