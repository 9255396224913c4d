/*
 * Tests the rules for reaction roles and the dialog that edits them. The table calls the validator
 * directly, while the other two tests render the dialog signed in, with canned answers by route,
 * and act through labels and buttons as a member would. What counts in the end is the list of
 * requests that the engine has recorded. The roles, catalog and record below are shared by both
 * dialog tests.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { validateReactionRoles } from "../../../contract/bots/reaction-role-rules";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import ReactionRolesDialog from "./reaction-roles-dialog";

const row = (emoji: string, roleId: string) => ({ emoji, roleId });
// One case for each message, and one for a list without problems. The last has 21 rows that are
// all empty, so it also shows that the count is checked before the rows: otherwise the missing
// emoji would be named first.
test.each([
  [[], null],
  [[row("✅", "")], "Pick a role for every emoji."],
  [[row(" ", "r1")], "Every row needs one emoji."],
  [[row("✅", "r1"), row("✅", "r2")], "Each emoji can give one role."],
  [[row("✅", "r1"), row("⭐", "r1")], "Each role can be given by one emoji."],
  [Array.from({ length: 21 }, () => row("", "")), "A message takes 20 reaction roles at most."],
])("finds what is wrong with %j", (rows, problem) => {
  expect(validateReactionRoles(rows)).toBe(problem);
});

const PLACE = "/v1/orgs/o1/channels/c1/messages/m1/reaction-roles";
const role = { id: "r1", name: "Painters", permissions: [], rev: 1, canAssign: true };
/**
 * Of the three, just Painters can be offered: Mods holds a permission that the catalog marks as
 * admin, and Above has canAssign false.
 */
const roles = [
  role,
  { ...role, id: "r2", name: "Mods", permissions: ["members.ban"] },
  { ...role, id: "r3", name: "Above", canAssign: false },
];
const catalog = [{ key: "members.ban", category: "", label: "", description: "", admin: true }];
const me = { base: "admin", permissions: [], canManage: true, canAssign: true, canDelegate: false };
const record = { messageId: "m1", channelId: "c1", setBy: null, setAt: null };

test("offers harmless roles, keeps what others chose, and takes all of them away", async () => {
  const chosen = [{ emoji: "🎨", roleId: "r3", roleName: "Above", roleColor: null }];
  const onClose = vi.fn();
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1" });
  const engine = await renderSignedIn(
    <ReactionRolesDialog message={{ ...makeMessage("m1", 1), conversationId: "c1" }} onClose={onClose} />,
    {
      state: { conversations: byId(channel) },
      answers: {
        [`GET ${PLACE}`]: { ...record, reactionRoles: chosen },
        "GET /v1/orgs/o1/roles": { catalog, roles, me },
        [`DELETE ${PLACE}`]: {},
      },
    },
  );
  const choice = (await screen.findByLabelText("Role for 🎨")) as HTMLSelectElement;
  // Above is listed though it can't be assigned, because the message already uses it. Mods is
  // neither harmless nor chosen, so it is missing.
  expect([...choice.options].map(({ text }) => text)).toEqual(["Pick a role", "Painters", "Above"]);
  // The emoji has its row, and a second one isn't possible.
  expect(screen.getByRole("button", { name: "Add 🎨" })).toHaveProperty("disabled", true);
  await userEvent.click(screen.getByRole("button", { name: "Remove 🎨" }));
  await userEvent.click(screen.getByRole("button", { name: "Save" }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  // With the last row removed there is nothing to PUT, so saving has to clear the record.
  expect(engine.requests.at(-1)?.route).toBe(`DELETE ${PLACE}`);
});

test("what two people offer at the same time is all there", async () => {
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1" });
  const offered = (emoji: string, roleId: string) => ({ emoji, roleId, roleName: roleId, roleColor: null });
  // Changed halfway through the test. The answers below are functions, so they read the list as it
  // stands when a request comes in.
  let reactionRoles: object[] = [];
  const onClose = vi.fn();
  const engine = await renderSignedIn(
    <ReactionRolesDialog message={{ ...makeMessage("m1", 1), conversationId: "c1" }} onClose={onClose} />,
    {
      state: { conversations: byId(channel) },
      answers: {
        [`GET ${PLACE}`]: () => ({ ...record, reactionRoles }),
        "GET /v1/orgs/o1/roles": { catalog, roles, me },
        [`PUT ${PLACE}`]: () => ({ ...record, reactionRoles }),
      },
    },
  );
  const addPainters = async (emoji: string) => {
    await userEvent.click(await screen.findByRole("button", { name: `Add ${emoji}` }));
    await userEvent.selectOptions(screen.getByLabelText(`Role for ${emoji}`), "Painters");
  };
  await addPainters("🎨");
  // Somebody else saves while the dialog is open: they give 🎨 another role and add 🔥.
  reactionRoles = [offered("🎨", "r9"), offered("🔥", "r8")];
  await userEvent.click(screen.getByRole("button", { name: "Save" }));
  // The first Save finds the clash over 🎨 and asks instead of sending.
  await userEvent.click(await screen.findByRole("button", { name: "Keep mine" }));
  await userEvent.click(screen.getByRole("button", { name: "Save" }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  const sent = engine.requests.filter(({ route }) => route.startsWith("PUT"));
  // One PUT in all, from the second Save. Its rows are the member's r1 for 🎨, which they chose to
  // keep, and the other person's r8 for 🔥, which clashed with nothing.
  expect(sent.map(({ body }) => body)).toEqual([{ reactionRoles: [row("🎨", "r1"), row("🔥", "r8")] }]);
});
