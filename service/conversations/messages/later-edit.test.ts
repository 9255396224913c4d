/*
 * Sends two edits of one message and checks which text a reader gets, with waits that can put the
 * moments of writing in another order than the arrivals. The service, both people and their
 * conversation serve for each case, but each case says a message of its own to edit. Edits go out
 * one after the other, so `times` keeps their order of arrival.
 */
import { expect, test } from "vitest";
import { expectOk, newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { ask, openDirect, post, say, secondDevice } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const id = await openDirect(service, ada, ben);

const laptop = await secondDevice(service, ada);

const MINUTE = 60_000;

// A wait of five minutes means written four minutes before one of a single minute. The third case
// turns this round: by the clock "second" is older, yet it holds, because between edits of one
// device only their order counts.
test.each<[string, [Person, string, number][], string]>([
  [
    "on the device that comes back first",
    [
      [laptop, "later", MINUTE],
      [ada, "earlier", 5 * MINUTE],
    ],
    "later",
  ],
  [
    "on the device that comes back last",
    [
      [ada, "earlier", 5 * MINUTE],
      [laptop, "later", MINUTE],
    ],
    "later",
  ],
  [
    "on the same device, whose clock was set meanwhile",
    [
      [ada, "first", MINUTE],
      [ada, "second", 5 * MINUTE],
    ],
    "second",
  ],
])("the edit that was written later holds: %s", async (_where, edits, text) => {
  const target = await say(service, ada, id, "As it was");
  const times: number[] = [];
  for (const [device, words, waitedMs] of edits) {
    const edit = { type: "edit", target, text: words, mentions: [] };
    times.push((await expectOk(post(service, device, id, edit, { waitedMs }))).serverTs);
  }
  const { messages, changes } = await ask(service, ben, `GET /v2/conversations/${id}/messages?limit=1`);
  expect(messages[0].payload.text).toBe(text);
  // In the first case the edit that arrives second has the older text, and still the one change
  // left pairs the newer text with the second time.
  const [change] = changes.filter(({ payload }: { payload: { type: string } }) => payload.type === "edit");
  // By this time the other device knows that what it hears of the later one holds.
  expect([change.payload.text, change.serverTs]).toEqual([text, times[1]]);
});
