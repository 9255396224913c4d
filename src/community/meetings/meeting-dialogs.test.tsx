/*
 * Runs the meetings page against canned server answers, and checks what the user sees and which
 * requests are sent. Each page test renders for one role with its own state and answers, acts
 * through the visible controls, and then looks in the recorded requests. One test skips the page
 * and checks the draft's conversion of times directly. The clock stands a few days before the
 * plain meeting, so that meeting is still to come.
 */
import { screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MeetingRecord } from "../../../contract/communities/meeting-records";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OrgDetail } from "../org-records";
import { serverWith } from "../testing/server";
import { draftOf, startOf } from "./meeting-draft";
import MeetingsPage from "./meetings-page";

const lounge = makeConversation("r1", { type: "CHANNEL", orgId: "o1", name: "Lounge", voice: true });
const server = serverWith("community-channels", "event-repeat", "meetings");

/**
 * A meeting as the server would send it, with the given fields laid over the plain ones. It lasts
 * 120 minutes, which isn't among the lengths offered for new meetings, and its zone is 5:45 ahead
 * of UTC, so a mix-up of zones shows in the minutes too.
 */
function meetingFrom(given: object) {
  const plain = {
    id: "m1",
    orgId: "o1",
    title: "Sync",
    room: { id: "r1", name: "Lounge" },
    startsAt: Date.parse("2030-03-05T14:00Z"),
    endsAt: Date.parse("2030-03-05T16:00Z"),
    timeZone: "Asia/Kathmandu",
    organizer: { id: "me" },
    participants: [],
    cancelled: false,
    canEdit: true,
    rev: 3,
  };
  return { ...plain, ...given };
}

const pageFor = (myRole: string) => {
  // Parsed by the schema rather than written out, so the page gets the detail in the form that it
  // has in the app.
  const detail = v.parse(OrgDetail, { org: makeOrg("o1", { myRole }), permissions: {} });
  return <MeetingsPage title="Events" detail={detail} />;
};
const button = (name: string) => screen.getByRole("button", { name });

// Only Date is faked. With faked timers, waitFor and the typing of userEvent could wait for ticks
// that never come.
beforeEach(() => vi.useFakeTimers({ now: Date.parse("2030-03-01T10:10Z"), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

test("what a newer app has set stays as it is when the rest is changed", async () => {
  // The app doesn't know "daily" as a repeat, so it reads it as "unknown": the row and the select
  // below both say so.
  const known = meetingFrom({ repeat: "daily" });
  const { requests } = await renderSignedIn(pageFor("ADMIN"), {
    state: { server, conversations: byId(lounge) },
    answers: { "GET /v1/orgs/o1/meetings": { meetings: [known] }, "PUT /v1/meetings/m1": { meeting: known } },
  });
  await screen.findByText(/repeats \(set in a newer app\)/);
  await userEvent.click(button("Edit Sync"));
  const dialog = within(screen.getByRole("dialog", { name: "Edit event" }));
  dialog.getByText("Times are in Asia/Kathmandu.");
  expect(dialog.getByLabelText<HTMLSelectElement>("Repeats").value).toBe("unknown");
  // 14:00 UTC plus 5:45 is 19:45 in Kathmandu, whatever zone the test itself runs in.
  expect(dialog.getByLabelText<HTMLInputElement>("Time").value).toBe("19:45");
  await userEvent.type(dialog.getByLabelText("Title"), "!");
  await userEvent.click(dialog.getByRole("button", { name: "Save" }));
  await waitFor(() => expect(requests.some(({ route }) => route === "PUT /v1/meetings/m1")).toBe(true));
  // The body must have no repeat at all: sending null would end a series that this app can't
  // describe. Start and end come back unchanged though the title was edited, and rev is the one
  // that was read.
  expect(requests.find(({ route }) => route === "PUT /v1/meetings/m1")?.body).toEqual({
    roomId: "r1",
    title: "Sync!",
    description: null,
    startsAt: known.startsAt,
    // No length that is offered for new ones.
    endsAt: known.endsAt,
    timeZone: "Asia/Kathmandu",
    participantIds: [],
    rev: 3,
  });
});

// The state has no conversations, so there is no room to pick and the way on stays closed.
test("without a voice room there is no first step", async () => {
  await renderSignedIn(pageFor("MEMBER"), {
    state: { server },
    answers: { "GET /v1/orgs/o1/meetings": { meetings: [] } },
  });
  await userEvent.click(button("Schedule"));
  screen.getByText("No voice rooms: make one in Channels");
  expect(button("Next").hasAttribute("disabled")).toBe(true);
});

test("guests answer, and plan nothing", async () => {
  // The guest is among the participants and has a myResponse, which is what makes the row show the
  // answers. No name is given for them.
  const invited = {
    participants: [{ id: "me", response: "pending" }],
    myResponse: "pending",
    canEdit: false,
  };
  const { requests } = await renderSignedIn(pageFor("GUEST"), {
    state: { server },
    answers: {
      "GET /v1/orgs/o1/meetings": { meetings: [meetingFrom(invited)] },
      "POST /v1/meetings/m1/respond": { meeting: meetingFrom(invited) },
    },
  });
  await userEvent.click(await screen.findByRole("radio", { name: "Maybe" }));
  // The button says "Maybe", but the service is sent its own word for it.
  expect(requests.find(({ route }) => route.startsWith("POST"))?.body).toEqual({ response: "tentative" });
  // queryByRole gives null where getByRole would throw, so absence can be tested.
  expect(screen.queryByRole("button", { name: "Schedule" })).toBeNull();
});

test("in the hour that comes twice, an untouched meeting stays where it was", () => {
  // Berlin sets its clocks back at 01:00 UTC that day. 00:30 UTC is 02:30 in summer time, and
  // 01:30 UTC is 02:30 again in winter time.
  const startsAt = Date.parse("2030-10-27T01:30Z");
  for (const start of [startsAt, startsAt - 60 * 60_000]) {
    const meeting = v.parse(MeetingRecord, meetingFrom({ startsAt: start, timeZone: "Europe/Berlin" }));
    expect(draftOf(meeting).time).toBe("02:30");
    // The text "02:30" alone can't tell the two moments apart. The meeting passed as the third
    // argument is what lets startOf give back the right one, in both rounds of the loop.
    expect(startOf(draftOf(meeting), "Europe/Berlin", meeting)).toBe(start);
  }
});

test("an event is called off only after a question that names it", async () => {
  const { requests } = await renderSignedIn(pageFor("ADMIN"), {
    state: { server, conversations: byId(lounge) },
    answers: {
      "GET /v1/orgs/o1/meetings": { meetings: [meetingFrom({ repeat: null })] },
      "POST /v1/meetings/m1/cancel": { meeting: meetingFrom({ cancelled: true }) },
    },
  });
  // A function, because the requests grow while the test runs and have to be looked at anew each
  // time.
  const isSent = () => requests.some(({ route }) => route === "POST /v1/meetings/m1/cancel");
  await userEvent.click(await screen.findByRole("button", { name: "Cancel Sync" }));
  const question = within(screen.getByRole("dialog", { name: 'Call off "Sync"?' }));
  // The first click only opens the question. Checking before the second one proves that nothing
  // was sent yet.
  expect(isSent()).toBe(false);
  await userEvent.click(question.getByRole("button", { name: "Call off" }));
  await waitFor(() => expect(isSent()).toBe(true));
});
