/** Calls between live accounts in real pages, over the service's media server. */
import { afterAll, expect, test } from "vitest";
import { joinWithPage } from "../service/testing/media-page";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity } from "../service/testing/talk";
import {
  answer,
  call,
  callOf,
  directWith,
  hangUp,
  leftovers,
  openCallPage,
  perceived,
  prepareCallPages,
  shows,
} from "./call-pages";

const service = await serviceForFile();
const pages = await prepareCallPages();
afterAll(() => pages.browser.close());

test("two people hear and see each other, encrypted with the same key, and nothing of the call is left", async () => {
  const [ada, ben] = [await newPerson(service, "Ada"), await newPerson(service, "Ben")];
  const here = await openCallPage(pages, service, ada);
  const there = await openCallPage(pages, service, ben);
  await call(here, await directWith(here, ben), true);
  await shows(there, "phase").toBe("incoming");
  await answer(there);
  for (const page of [here, there]) await shows(page, "security").toBe("encrypted");
  const [{ verification }, other] = [await callOf(here), await callOf(there)];
  expect(verification).toEqual({
    emoji: other.verification?.emoji,
    digits: expect.stringMatching(/^\d{3} \d{3}$/),
  });
  for (const page of [here, there]) {
    await expect.poll(() => perceived(page)).toEqual({ isHeard: true, hasPicture: true });
  }
  await hangUp(there);
  for (const page of [here, there]) {
    await shows(page, "phase").toBe("idle");
    await expect.poll(() => leftovers(page)).toEqual({ workers: 0, sounds: 0, devices: 0 });
  }
});

test("a camera that is turned off while the call connects is never sent", async () => {
  const [eve, finn] = [await newPerson(service, "Eve"), await newPerson(service, "Finn")];
  const page = await openCallPage(pages, service, eve);
  await page.evaluate(() => {
    const { engine, callPage } = window;
    const stop = engine.state.subscribe(() => {
      if (engine.state.get().call.verification === null) return;
      stop();
      void callPage.toggleCamera(engine);
    });
  });
  await call(page, await directWith(page, finn), true);
  await shows(page, "participants").toHaveLength(1);
  expect((await callOf(page)).participants[0]).toMatchObject({ micOn: true, cameraOn: false });
  expect(await leftovers(page)).toMatchObject({ devices: 1 });
});

test("a camera that the browser gives only after the call has ended is closed again", async () => {
  const [gil, hana] = [await newPerson(service, "Gil"), await newPerson(service, "Hana")];
  const page = await openCallPage(pages, service, gil);
  await call(page, await directWith(page, hana));
  await shows(page, "participants").toHaveLength(1);
  await page.evaluate(() => {
    const { engine, callPage } = window;
    const { getUserMedia } = MediaDevices.prototype;
    MediaDevices.prototype.getUserMedia = function (constraints) {
      callPage.hangUp(engine);
      return getUserMedia.call(this, constraints);
    };
    void callPage.toggleCamera(engine);
  });
  const states = () => page.evaluate(() => window.callPage.openedTracks.map(({ readyState }) => readyState));
  await expect.poll(states).toEqual(["ended", "ended"]);
});

test("whoever has begun a group's call goes on with another device, and comes back to the first", async () => {
  const [ivy, jon] = [await newPerson(service, "Ivy"), await newPerson(service, "Jon")];
  const { orgId } = await newCommunity(service, ivy);
  await ask(service, ivy, `POST /v1/orgs/${orgId}/members`, { userIds: [jon.userId] });
  const trip = { name: "Trip", memberIds: [jon.userId] };
  const { conversation } = await ask(service, ivy, "POST /v1/conversations/group", trip);
  const laptop = await openCallPage(pages, service, ivy);
  const jons = await openCallPage(pages, service, jon);
  await call(laptop, conversation.id);
  await shows(jons, "phase").toBe("incoming");
  await answer(jons);
  await shows(jons, "security").toBe("encrypted");

  // It comes too late for the key that was sent as the call began.
  const phone = await openCallPage(pages, service, ivy);
  await phone.evaluate(() => window.callPage.callManager(window.engine).keys.clear());
  for (const [next, last] of [
    [phone, laptop],
    [laptop, phone],
  ] as const) {
    await call(next, conversation.id);
    await shows(next, "security").toBe("encrypted");
    await expect.poll(() => perceived(next)).toMatchObject({ isHeard: true });
    await shows(last, "phase").toBe("idle");
  }
});

test("who doesn't encrypt is neither heard nor seen", async () => {
  const [cleo, dan] = [await newPerson(service, "Cleo"), await newPerson(service, "Dan")];
  const page = await openCallPage(pages, service, cleo);
  await call(page, await directWith(page, dan));
  await shows(page, "phase").toBe("outgoing");
  await shows(page, "callId").toBeTruthy();
  const { callId } = await callOf(page);
  const { media } = await ask(service, dan, `POST /v1/calls/${callId}/join`);
  const plain = await joinWithPage(pages.browser, service, media);
  await plain.evaluate(() => window.room.localParticipant.enableCameraAndMicrophone());
  await shows(page, "security").toBe("problem");
  expect((await callOf(page)).participants[0]).toMatchObject({ name: "Dan", micOn: true, e2eeProblem: true });
  expect(await perceived(page)).toEqual({ isHeard: false, hasPicture: false });
});
