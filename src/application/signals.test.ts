/*
 * Checks the experiment client and its event queue without network or real timers. Most tests
 * build a client around fakes, refresh it so that the server's answer takes effect, track events
 * and then flush. What the fake send receives shows the batches, their order and what was dropped.
 * The queue's capacity and the rough counts are tested directly.
 */
import { expect, it, vi } from "vitest";
import { type AnalyticsEvent, AnalyticsQueue, countBucket, ExperimentClient } from "./signals";

/**
 * By default everything is offered and "rail" is assigned. The answer object is returned as well,
 * so that a test can change it and have the next refresh see the change.
 */
function clientWith({ features = ["experiments", "analytics-events"], analytics = true } = {}) {
  const sent: AnalyticsEvent[][] = [];
  const timers: (() => void)[] = [];
  const answer = {
    mode: "on",
    analytics,
    assignments: [{ experiment: "rail", variant: "wide", layer: "" }],
  };
  const getExperiments = vi.fn(async () => answer);
  // Records a batch only when this implementation runs. A test that makes one call reject
  // therefore finds nothing of that batch in sent.
  const send = vi.fn(async (events: AnalyticsEvent[]) => void sent.push(events));
  // Collects the callbacks instead of waiting, so a test decides when the delay is over.
  const schedule = vi.fn((callback: () => void) => timers.push(callback));
  const client = new ExperimentClient({ features: () => features, getExperiments, send, schedule });
  return { client, answer, getExperiments, send, schedule, sent, timers };
}

const events = (count: number, name: string) => Array.from({ length: count }, () => ({ name }));

it("sends events in batches, one scheduled flush for all", async () => {
  const { client, schedule, sent, timers } = clientWith();
  // Events tracked before the first refresh would be dropped, because the client starts switched
  // off.
  await client.refresh();
  for (let index = 0; index < 60; index++) client.track("message.sent", { surface: "channel" });
  client.track("app.opened", {}, 3);
  expect(schedule).toHaveBeenCalledExactlyOnceWith(expect.any(Function), 30_000);

  timers[0]?.();
  // The timer's callback doesn't return the flush, so the test has to wait for it. 60 and 1 events
  // make 61: a full batch of 50, then 11.
  await vi.waitFor(() => expect(sent.map((batch) => batch.length)).toEqual([50, 11]));
  expect(sent[0]?.[0]).toStrictEqual({ name: "message.sent", props: { surface: "channel" } });
  // Strict equality also proves that empty props are left out rather than sent as an undefined
  // key.
  expect(sent[1]?.at(-1)).toStrictEqual({ name: "app.opened", value: 3 });

  client.track("app.opened");
  // The first timer has run and cleared the flag, so a new event schedules again.
  expect(schedule).toHaveBeenCalledTimes(2);
});

it.each([
  ["the server offers no experiments", { features: ["analytics-events"] }],
  ["the server offers no events", { features: ["experiments"] }],
  ["the server wants none", { analytics: false }],
])("sends nothing when %s", async (_name, options) => {
  const { client, schedule, send } = clientWith(options);
  await client.refresh();
  client.track("app.opened");
  await client.flush();
  expect(client.enabled).toBe(false);
  expect(schedule).not.toHaveBeenCalled();
  expect(send).not.toHaveBeenCalled();
});

it("forgets what waits when the server wants no more events", async () => {
  const { client, answer, send } = clientWith();
  await client.refresh();
  client.track("app.opened");
  // Switched off for one refresh and on again: without the clearing in between, the old event
  // would go out with the flush.
  answer.analytics = false;
  await client.refresh();
  answer.analytics = true;
  await client.refresh();
  await client.flush();
  expect(send).not.toHaveBeenCalled();
});

it("keeps events that couldn't be sent, and its variants when they can't be asked for", async () => {
  const { client, getExperiments, send, sent } = clientWith();
  await client.refresh();
  // A failed request leaves assignments and events as the last good answer set them.
  getExperiments.mockRejectedValueOnce(new Error("offline"));
  await client.refresh();
  expect(client.variant("rail", "narrow")).toBe("wide");
  expect(client.variant("other", "narrow")).toBe("narrow");

  for (let index = 0; index < 60; index++) client.track(`event ${index}`);
  send.mockRejectedValueOnce(new Error("offline"));
  await client.flush();
  // The first batch, events 0 to 49, fails and the flush stops there. Put back ahead of 50 to 59,
  // it goes out first next time, so the order holds.
  expect(send).toHaveBeenCalledOnce();
  await client.flush();
  expect(sent.flat().map((event) => event.name)).toEqual(
    Array.from({ length: 60 }, (_, index) => `event ${index}`),
  );
});

it("reports each experiment once, and only those assigned", async () => {
  const { client, sent } = clientWith();
  await client.refresh();
  for (const experiment of ["rail", "rail", "other"]) client.markExposed(experiment);
  await client.flush();
  expect(sent).toEqual([[{ name: "experiment.exposed", props: { experiment: "rail", variant: "wide" } }]]);
});

it("loses the oldest events beyond its capacity, also when some come back", () => {
  const queue = new AnalyticsQueue();
  for (const event of events(230, "early")) queue.add(event);
  expect(queue.size).toBe(200);

  const failed = queue.take();
  for (const event of events(30, "late")) queue.add(event);
  // 200 wait and 50 are taken, which leaves 150; 30 late ones make 180. The returned 50 make 230,
  // so the 30 oldest are lost: 170 early and 30 late remain.
  queue.putBack(failed);
  expect(queue.take(200).filter((event) => event.name === "early")).toHaveLength(170);
});

it("counts roughly", () => {
  expect([-1, 0, 1, 2, 5, 6, 900].map(countBucket)).toEqual(["0", "0", "1", "2-5", "2-5", "6+", "6+"]);
});
