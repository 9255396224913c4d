import { fireEvent, screen } from "@testing-library/react";
import { expect, it, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import type { LocalMessage } from "../../application/messages/local-message";
import { renderSignedIn } from "../../testing/signed-in";
import { buildReportContent } from "./report-content";
import ReportDialog from "./report-dialog";

const person = {
  kind: "person",
  userId: "ben",
  name: "Ben",
  communities: [{ id: "o1", name: "Windowsill Club" }],
  orgId: "o1",
} as const;
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));

it("tells who will read it, and keeps what is illegal from the community's moderators", async () => {
  const engine = await renderSignedIn(<ReportDialog target={person} onClose={() => {}} />, {
    answers: { "POST /v1/reports": { report: { id: "r", status: "open", to: "vantro" } } },
  });
  press("Spam");
  screen.getByText(/^Goes to the moderators of Windowsill Club\. They won't see that it was you\.$/);
  press("Back");
  press(/^Illegal content/);
  screen.getByText("Goes to Vantro's team.");
  expect(screen.queryByRole("combobox", { name: "Send to" })).toBeNull();
  press("Send report");
  await screen.findByText("Report sent to Vantro's team");
  expect(engine.requests.at(-1)?.body).toEqual({ targetUserId: "ben", reason: "illegal" });
});

it("keeps the report when another reason is chosen, when it's left by mistake and when it can't be sent", async () => {
  const failure = new ApiError(0, "network", "Can't reach the server. Check your connection.");
  const onClose = vi.fn();
  await renderSignedIn(<ReportDialog target={person} onClose={onClose} />, {
    answers: { "POST /v1/reports": failure },
  });
  press("Spam");
  const noteField = () =>
    screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Add details (optional)" });
  fireEvent.change(noteField(), { target: { value: "Third time today" } });
  press("Back");
  press("Spam");
  fireEvent.keyDown(document.body, { key: "Escape" });
  press("Keep editing");
  expect(onClose).not.toHaveBeenCalled();
  press("Send report");
  await vi.waitFor(() => expect(screen.getByRole("alert").textContent).toBe(failure.message));
  expect(noteField().value).toBe("Third time today");
});

const said = (text: string, at: number, kind: LocalMessage["kind"] = "text") => ({
  kind,
  text,
  senderUserId: "ada",
  sentAt: at,
  serverTs: at,
  sortTs: at,
  attachments: [] as LocalMessage["attachments"],
});

test("of the five messages before it, blank ones are left out and not made up for", () => {
  const earlier = [
    said("too early", 1),
    said("one", 2),
    said(" ", 3),
    said("called", 4, "call"),
    said("three", 5),
    said("", 6),
    said("five", 7),
  ];
  const { context } = buildReportContent(said("x".repeat(5000), 8), earlier);
  expect(context?.map(({ text }) => text)).toEqual(["one", "three", "five"]);
  expect(buildReportContent(said("first", 1), [])).toMatchObject({ text: "first", context: null });
  expect(buildReportContent(said("x".repeat(5000), 8), []).text).toHaveLength(4000);
});
