/*
 * Sends one photo, with a place written into a JPEG comment, through the calls that set pictures
 * outside of messages, and expects the comment to be gone from what is sent. Each row of the table
 * makes a single call on an engine of its own, and the body of the first request recorded there is
 * compared with the plain picture.
 */
import { expect, test } from "vitest";
import { tinyJpeg } from "../../../contract/pictures/testing/pictures";
import { setOfficialBotAvatar } from "../../bots/official/official-bots-api";
import { setOrgBanner, setOrgPhoto } from "../../community/org-api";
import { createCommunityPin } from "../../community/pins/pins-api";
import { setWebhookAvatar } from "../../community/webhooks/webhooks-api";
import { setGroupPhoto } from "../../conversation/groups/group-photo";
import { uploadExpression } from "../../expressions/library/expression-lists";
import { submitDecoration } from "../../people/look/collectibles-api";
import { uploadOwnPicture } from "../../people/own-user";
import { applyForCreatorVerification } from "../../settings/creators/creators-api";
import { makeEngine, type TestEngine } from "../../testing/engine";

const PLACE = "51.34 N 12.37 E";
/**
 * The two bytes behind the marker count themselves and the text: 2 + 15 letters = 17, or 0x11. A
 * place of another length needs another number here, or the cleaner looks for the next segment at
 * the wrong byte.
 */
const comment = Uint8Array.from(`\xff\xfe\0\x11${PLACE}`, (letter) => letter.charCodeAt(0));
/**
 * The comment goes right behind the two opening bytes, which are then left out of the tiny
 * picture, so that cutting the comment restores it byte for byte.
 */
const photo = Uint8Array.of(0xff, 0xd8, ...comment, ...tinyJpeg(64).subarray(2));

const webhook = { id: "w1", channelId: "c1" } as Parameters<typeof setWebhookAvatar>[2];
const application = {
  platform: "youtube",
  channelName: "Ada",
  link: "",
  notes: "",
  bioLineConfirmed: true,
} as const;

test.each<[road: string, send: (engine: TestEngine) => Promise<unknown>]>([
  ["one's photo", (engine) => uploadOwnPicture(engine, "photo", photo)],
  ["one's moving avatar", (engine) => uploadOwnPicture(engine, "avatarMedia", photo)],
  ["one's banner", (engine) => uploadOwnPicture(engine, "banner", photo)],
  ["a community's photo", (engine) => setOrgPhoto(engine, "o1", photo)],
  ["a community's banner", (engine) => setOrgBanner(engine, "o1", photo)],
  ["a group's photo", (engine) => setGroupPhoto(engine, "g1", photo)],
  ["a sticker", (engine) => uploadExpression(engine, "o1", "sticker", "here", photo)],
  ["a pin", (engine) => createCommunityPin(engine, "o1", { name: "Pin", description: "", bytes: photo })],
  ["a decoration", (engine) => submitDecoration(engine, "Leaves", photo)],
  ["a webhook's picture", (engine) => setWebhookAvatar(engine, "o1", webhook, photo)],
  ["a bot's picture", (engine) => setOfficialBotAvatar(engine, "o1", "helper", photo)],
  ["the proof of a channel", (engine) => applyForCreatorVerification(engine, application, photo)],
])("%s doesn't tell where it was taken", async (_road, send) => {
  const engine = await makeEngine();
  // Nobody answers, and that is another story.
  await send(engine).catch(() => {});
  // A call that failed before it sent anything is caught here too, as there would be no first
  // request and no body to compare.
  expect(engine.requests[0]?.body).toEqual(tinyJpeg(64));
});
