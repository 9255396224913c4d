import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import { ApiError } from "../../application/api/api";
import { refreshPreferences } from "../../application/preferences/workspace-prefs-sync";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { setGroupPhoto } from "./group-photo";
import NewGroupDialog from "./new-group-dialog";
import { NotificationsCard } from "./notifications-card";

const group = makeConversation("g1", { type: "GROUP", name: "Crew", photoRev: null });

test("a new picture shows without waiting for the service to tell of it", async () => {
  const engine = await makeEngine({
    state: { conversations: byId(group) },
    answers: {
      "PUT /v1/conversations/g1/photo": {},
      "GET /v1/conversations/g1": { conversation: { ...group, photoRev: 7 } },
    },
  });
  await setGroupPhoto(engine, "g1", new Uint8Array([1]));
  expect(engine.state.get().conversations.g1?.photoRev).toBe(7);
});

test("a channel that is let be heard is heard, also in a silent category", async () => {
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1", categoryId: "quiet" });
  const prefs = { ...EMPTY_WORKSPACE_PREFS, categoryNotify: { quiet: "none" } } as const;
  const engine = await makeEngine({
    state: { conversations: byId(channel) },
    answers: {
      "GET /v1/me/preferences/o1": { workspaceId: "o1", rev: 1, prefs },
      "PUT /v1/me/preferences/o1": ({ body }: { body: object }) => ({ workspaceId: "o1", rev: 2, ...body }),
    },
  });
  await refreshPreferences(engine, ["o1"]);
  await renderSignedIn(<NotificationsCard conversation={channel} />, engine);
  const level = screen.getByLabelText("Notifications");
  expect(level).toHaveProperty("value", "none");
  await userEvent.selectOptions(level, "All new messages");
  await vi.waitFor(() => expect(level).toHaveProperty("value", "all"));
  expect(engine.state.get().nav.o1?.notify).toEqual({ c1: "all" });
});

test("a group isn't made with somebody who doesn't want it, and what was typed stays", async () => {
  const [ada, ben] = [makeUser("ada"), makeUser("ben")];
  const details = { userIds: ["ben"] };
  await renderSignedIn(<NewGroupDialog initial={[ada]} onClose={() => {}} />, {
    answers: {
      "GET /v1/users/search": { users: [ben, makeUser("me"), makeUser("far", { homeServer: "x" })] },
      "POST /v1/conversations/group": new ApiError(403, "group_add_not_allowed", "No", { details }),
    },
  });
  const button = () => screen.getByRole("button", { name: /^Create group/ });
  await userEvent.click(button());
  screen.getByText("Give the group a name.");
  await userEvent.type(screen.getByLabelText("Group name"), "Crew");
  await userEvent.click(screen.getByRole("button", { name: "Remove Ada" }));
  await userEvent.click(button());
  screen.getByText("Add at least one person.");
  await userEvent.type(screen.getByLabelText("Find people"), "be{Enter}");
  await userEvent.click(await screen.findByRole("option", { name: /@ben/ }));
  expect(screen.queryByText("Add at least one person.")).toBeNull();
  expect(screen.queryByText("@far")).toBeNull();
  await userEvent.click(button());
  await screen.findByText("Ben doesn't let you add them to group chats. Take them out to make the group.");
  await userEvent.click(screen.getByRole("button", { name: "Remove Ben" }));
  expect(button().textContent).toBe("Create group");
});
