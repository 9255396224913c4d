/** Sound and pictures between real pages, through the service's media server. */
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, describe, expect, it, test } from "vitest";
import { callBetween, type MediaPass, startCall } from "../service/testing/calls";
import { joinWithPage, openBrowser, receivedBy, shareScreen, turnOn } from "../service/testing/media-page";
import { newPerson, type Person } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { type Listener, listen } from "../service/testing/socket";
import { ask, newCommunity } from "../service/testing/talk";

const service = await serviceForFile();
/**
 * One browser serves all tests in the file; what separates them is the contexts, which are closed
 * after each test so that nobody lingers in a call.
 */
const browser = await openBrowser();
afterAll(() => browser.close());
const [ada, ben] = [await newPerson(service, "Ada"), await newPerson(service, "Ben")];
afterEach(async () => {
  await Promise.all(browser.contexts().map((context) => context.close()));
});

/**
 * The energy is a running total, so a value above 0 says that sound came at some time, not that it
 * is coming now.
 */
const energyOf = async (page: Page, person: Person) => (await receivedBy(page, person, "microphone")).energy;
/** Whether somebody can be heard during the next second. */
const hears = async (page: Page, person: Person) => {
  // Compares the total a second apart: from 0.4 to 0.6 is heard, from 0.4 to 0.4 is silence,
  // however much was heard before.
  const before = await energyOf(page, person);
  await delay(1000);
  return (await energyOf(page, person)) > before;
};

test("two people hear and see each other, and a screen with its sound", async () => {
  const { id, passes } = await callBetween(service, ada, ben);
  // `Promise.all` keeps the order of the passes, so the first page is Ada's and the second Ben's.
  const [adas, bens] = (await Promise.all(passes.map((pass) => joinWithPage(browser, service, pass)))) as [
    Page,
    Page,
  ];
  await Promise.all([adas, bens].map((page) => turnOn(page, "Microphone")));
  await turnOn(adas, "Camera");
  await shareScreen(bens);
  await expect.poll(() => energyOf(adas, ben)).toBeGreaterThan(0.01);
  await expect.poll(() => energyOf(bens, ada)).toBeGreaterThan(0.01);
  // More than 20 frames means that the picture moves on; a single still one wouldn't pass.
  await expect.poll(async () => (await receivedBy(bens, ada, "camera")).frames).toBeGreaterThan(20);
  await expect.poll(async () => (await receivedBy(adas, ben, "screen_share")).frames).toBeGreaterThan(20);
  await expect
    .poll(async () => (await receivedBy(adas, ben, "screen_share_audio")).energy)
    .toBeGreaterThan(0.01);
  const { call } = await ask(service, ada, `GET /v1/calls/${id}`);
  // Ada's camera is on as well, but only Ben's screen counts as sharing.
  expect(call.sharing).toEqual([ben.userId]);
});

describe("on a stage", () => {
  let orgId: string;
  let stage: string;
  let adas: Page;
  let bens: Page;
  let socket: Listener;
  beforeEach(async () => {
    // A new community for each test, so that no mute or speaker's right is carried over from the
    // one before.
    ({ orgId } = await newCommunity(service, ada));
    await ask(service, ada, `POST /v1/orgs/${orgId}/members`, { userIds: [ben.userId] });
    const body = { name: "stage", scope: "ORG", kind: "PUBLIC", autoJoin: true, voice: true, stage: true };
    stage = (await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, body)).channel.id;
    // The service looks after rights while somebody's page is connected, as they always are in a call.
    socket = await listen(service, ada);
    const ticking = setInterval(() => service.pass(0), 1000);
    adas = await joinWithPage(browser, service, (await startCall(service, ada, stage)).media);
    bens = await joinWithPage(browser, service, (await startCall(service, ben, stage)).media);
    // Vitest runs the function returned here after the test, which stops the timer before the
    // socket closes.
    return () => {
      clearInterval(ticking);
      return socket.close();
    };
  });

  it("whoever is taken out loses the others, and the way back", async () => {
    // This pass is fetched while Ben is still allowed in. That it's refused afterwards shows that
    // being taken out also covers passes handed out earlier.
    const { media } = await startCall(service, ben, stage);
    await ask(service, ada, `POST /v1/orgs/${orgId}/voice/members/${ben.userId}/disconnect`);
    await expect.poll(() => bens.evaluate(() => window.room.state)).toBe("disconnected");
    await expect(joinWithPage(browser, service, media)).rejects.toThrow("invalid token");
  });

  // What Ben's own page knows of his rights. A change arrives there with a delay, so the tests
  // poll this before they go on.
  const mayPublish = () => bens.evaluate(() => window.room.localParticipant.permissions?.canPublish);

  it("who may only listen isn't heard, whatever their page sends", async () => {
    await turnOn(adas, "Microphone");
    // Proves first that sound travels on this stage, so that Ben's silence later can't come from a
    // broken connection.
    await expect.poll(() => energyOf(bens, ada)).toBeGreaterThan(0);
    await expect(turnOn(bens, "Microphone")).rejects.toThrow("permissions");
    await bens.evaluate(() => {
      const { localParticipant } = window.room;
      // Replaces the check that made `turnOn` reject in the page, so that the attempt gets past it
      // and the media server has to decide.
      Object.assign(localParticipant, { hasPermissionsToPublish: () => true });
      localParticipant.setMicrophoneEnabled(true).catch(() => {});
    });
    // A fixed wait instead of a poll: a poll for 0 would succeed at once, before any sound had had
    // time to arrive.
    await delay(2000);
    expect(await receivedBy(adas, ben, "microphone")).toMatchObject({ energy: 0, isMuted: true });
  });

  it("people are heard while a moderator lets them speak, and not while they are muted", async () => {
    const speaker = `/v1/conversations/${stage}/stage/speakers/${ben.userId}`;
    await ask(service, ada, `PUT ${speaker}`);
    // Until the page knows of the new right, turning on the microphone would be rejected.
    await expect.poll(mayPublish).toBe(true);
    await turnOn(bens, "Microphone");
    await expect.poll(() => hears(adas, ben)).toBe(true);

    const mute = `PUT /v1/orgs/${orgId}/voice/members/${ben.userId}/mute`;
    await ask(service, ada, mute, { muted: true });
    await expect.poll(() => hears(adas, ben)).toBe(false);
    // Ben tries again while muted. `hears` is asked once this time, because the silence must hold
    // right after the attempt and not just come about later.
    await turnOn(bens, "Microphone");
    expect(await hears(adas, ben)).toBe(false);
    expect(await receivedBy(adas, ben, "microphone")).toMatchObject({ isMuted: true });
    await ask(service, ada, mute, { muted: false });
    await turnOn(bens, "Microphone");
    await expect.poll(() => hears(adas, ben)).toBe(true);

    await ask(service, ada, `DELETE ${speaker}`);
    await expect.poll(mayPublish).toBe(false);
    // Ben was heard before, so 0 means that the earlier total is gone too, not merely that it has
    // stopped growing.
    expect(await receivedBy(adas, ben, "microphone")).toMatchObject({ energy: 0, isMuted: true });
  });

  it("whoever is muted already can't turn on their microphone, but their camera", async () => {
    await ask(service, ada, `PUT /v1/conversations/${stage}/stage/speakers/${ben.userId}`);
    await ask(service, ada, `PUT /v1/orgs/${orgId}/voice/members/${ben.userId}/mute`, { muted: true });
    // A mute leaves the general right to publish as it is and concerns the microphone only, which
    // is why the camera still works below.
    await expect.poll(mayPublish).toBe(true);
    await expect(turnOn(bens, "Microphone")).rejects.toThrow("permissions");
    await turnOn(bens, "Camera");
    const isOn = () => bens.evaluate(() => window.room.localParticipant.isMicrophoneEnabled);
    expect(await isOn()).toBe(false);
  });
});

describe("between pages that come and go", () => {
  let adas: Page;
  let bens: Page;
  let passes: readonly MediaPass[];
  beforeEach(async () => {
    // The passes are kept so that a page can come back with the one it first used.
    ({ passes } = await callBetween(service, ada, ben));
    [adas, bens] = (await Promise.all(passes.map((pass) => joinWithPage(browser, service, pass)))) as [
      Page,
      Page,
    ];
  });

  const others = (page: Page) => page.evaluate(() => window.room.remoteParticipants.size);

  it("a closed page is gone at once, and can come back", async () => {
    // Sees Ben arrive first; otherwise the 0 below could mean that he hadn't come yet.
    await expect.poll(() => others(adas)).toBe(1);
    await bens.close();
    // For a page that has only lost its connection, the others wait 15 s.
    await expect.poll(() => others(adas), { timeout: 10_000 }).toBe(0);
    bens = await joinWithPage(browser, service, passes[1] as MediaPass);
    await turnOn(bens, "Microphone");
    await expect.poll(() => hears(adas, ben)).toBe(true);
  });

  it("whatever somebody publishes, the others go on hearing", async () => {
    await bens.evaluate(() => {
      const { localParticipant } = window.room;
      const { Track } = window.LivekitClient;
      // The name holds a line break and then what reads like a media line of a session
      // description, the text in which WebRTC peers agree on their tracks. Ada's connection has to
      // go on working with it.
      const name = "a\r\nm=audio 9 RTP/AVP 0";
      for (let time = 0; time < 20; time++) {
        const [track] = document.createElement("canvas").captureStream(1).getVideoTracks();
        const options = { source: Track.Source.Camera, name, stream: name };
        // Some of the 20 attempts may fail, which is fine here: what counts is that Ben's
        // microphone is still heard.
        if (track) localParticipant.publishTrack(track, options).catch(() => {});
      }
    });
    await turnOn(bens, "Microphone");
    await expect.poll(() => hears(adas, ben)).toBe(true);
    const seen = () =>
      adas.evaluate(() => [...window.room.remoteParticipants.values()][0]?.videoTrackPublications.size);
    // Of 20 tracks from the same source, Ada may see two at most.
    expect(await seen()).toBeLessThan(3);
  });

  it("sound goes on while a page takes up its lost connection", async () => {
    await turnOn(bens, "Microphone");
    await expect.poll(() => hears(adas, ben)).toBe(true);
    await bens.evaluate(async () => {
      const { room } = window;
      // Listens before the loss is simulated, so that the event can't pass unnoticed.
      const back = new Promise<void>((done) => room.once("reconnected", done));
      await room.simulateScenario("signal-reconnect");
      await back;
    });
    // Asked once, without polling: sound has to flow in the very second after the reconnection.
    expect(await hears(adas, ben)).toBe(true);
  });

  it("a screen that was closed is seen again", async () => {
    await shareScreen(bens);
    /** How wide the picture is that a new element shows. */
    const watch = (isWatched: boolean) =>
      adas.evaluate((isWanted) => {
        // Ben is the only other person in the call, so the first participant is his.
        const [other] = window.room.remoteParticipants.values();
        const screen = other?.getTrackPublication(window.LivekitClient.Track.Source.ScreenShare);
        if (!screen) return null;
        screen.setSubscribed(isWanted);
        // Removing the old elements makes sure that the next width comes from a new one and not
        // from a picture left standing.
        for (const video of document.querySelectorAll("video")) if (!isWanted) video.remove();
        return document.querySelector("video")?.videoWidth ?? 0;
      }, isWatched);
    await expect.poll(() => watch(true)).toBeGreaterThan(0);
    for (let time = 0; time < 2; time++) {
      await watch(false);
      // Waits until the picture has really stopped, so that the next round starts from nothing.
      await expect.poll(async () => (await receivedBy(adas, ben, "screen_share")).frames).toBe(0);
      await expect.poll(() => watch(true)).toBeGreaterThan(0);
    }
  });

  it("each new screen is seen", async () => {
    for (let time = 0; time < 5; time++) {
      await shareScreen(bens);
      await expect.poll(async () => (await receivedBy(adas, ben, "screen_share")).frames).toBeGreaterThan(0);
      await bens.evaluate(async () => {
        const { localParticipant } = window.room;
        for (const { source, track } of localParticipant.trackPublications.values()) {
          // The prefix takes in both `screen_share` and `screen_share_audio`, so the screen's
          // sound ends with its picture.
          if (source.startsWith("screen") && track) await localParticipant.unpublishTrack(track);
        }
      });
      // Back at 0 before the next round, so that the frames counted there belong to the new
      // screen.
      await expect.poll(async () => (await receivedBy(adas, ben, "screen_share")).frames).toBe(0);
    }
  });
});
