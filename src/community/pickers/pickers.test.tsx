/*
 * Drives the pickers by keyboard, as a signed-in user would, with made-up records behind them. One
 * test searches members through faked answers of the service and checks that Enter never takes a
 * person left over from earlier words. The other picks a channel from groups built out of the
 * state, reads the choice off the button's label and then gives it up. Both read the visible
 * options through the same small helpers, which look at the screen anew on each call.
 */
import { screen, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { ChoiceField } from "../../application/ui/lists/choice-field";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { byId, makeConversation, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { ChannelRow } from "../channels/channel-tree";
import { CHANNEL, useChannels } from "./channel-choice";
import { PERSON, type Person, useMembers } from "./person-choice";

const options = () => screen.queryAllByRole("option").map((option) => option.textContent);
const field = () => screen.getByRole("combobox");

function Members({ onPick }: { onPick: (person: Person) => void }) {
  return <ChoiceList {...PERSON} label="People" from={useMembers("o1")} onPick={onPick} />;
}

test("Enter takes who was found for the words that stand there, never who stood there before", async () => {
  const people = [makeUser("ada"), makeUser("ben")];
  const onPick = vi.fn();
  // The faked service matches ids by how they start. Without a query the prefix is empty and both
  // people come back; "be" leaves only Ben.
  await renderSignedIn(<Members onPick={onPick} />, {
    answers: {
      "GET /v1/orgs/o1/members": ({ route }: { route: string }) => ({
        members: people.filter(({ id }) => id.startsWith(route.split("?q=")[1] ?? "")),
      }),
    },
  });
  await vi.waitFor(() => expect(options()).toHaveLength(2));
  // Enter follows the letters at once, while the answer for "be" is still to come and the people
  // of the empty search may still stand there.
  await userEvent.type(field(), "be{Enter}");
  expect(onPick).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(options()).toEqual([expect.stringContaining("Ben")]));
  // Now the list belongs to the words, so the same key picks Ben, and exactly once.
  await userEvent.type(field(), "{Enter}");
  expect(onPick.mock.calls).toEqual([[expect.objectContaining({ id: "ben" })]]);
});

/**
 * Defined outside the component because useChannels needs the same function on every render.
 */
const isText = ({ voice }: ChannelRow) => !voice;

function LogChannel() {
  const groups = useChannels("o1", isText);
  const [chosen, setChosen] = useState<ChannelRow | null>(null);
  return (
    <ChoiceField
      label="Log channel"
      kind={CHANNEL}
      from={groups}
      chosen={chosen}
      none="Pick the log channel"
      onChoose={setChosen}
    />
  );
}

test("a channel is chosen by keys from its category, and given up again", async () => {
  const channel = (id: string, given: object) =>
    makeConversation(id, { type: "CHANNEL", orgId: "o1", name: id, joined: true, ...given });
  // Given out of order on purpose of the check below: "lounge" is dropped as a voice channel, and
  // "general", which has no category, comes before "plans".
  const conversations = byId(
    channel("plans", { kind: "PRIVATE", categoryId: "work", categoryName: "Work" }),
    channel("lounge", { voice: true }),
    channel("general", {}),
  );
  await renderSignedIn(<LogChannel />, { state: { orgs: [makeOrg("o1")], conversations } });
  const button = () => screen.getByRole("button", { name: /^Log channel/ });
  await userEvent.click(button());
  expect(options()).toEqual(["Pick the log channel", "general", "plans (private)"]);
  within(screen.getByRole("group", { name: "Work" })).getByRole("option");
  // End goes to the last option, the private channel. Further down, Home goes to the first, which
  // is the one for no choice.
  await userEvent.keyboard("{End}{Enter}");
  expect(button().getAttribute("aria-label")).toBe("Log channel: #plans (private)");
  await userEvent.click(button());
  await userEvent.type(field(), "plan");
  // While words are typed, the option for no choice isn't listed; clearing the field brings it
  // back.
  expect(options()).toEqual(["plans (private)"]);
  await userEvent.clear(field());
  await userEvent.keyboard("{Home}{Enter}");
  expect(button().getAttribute("aria-label")).toBe("Log channel: Pick the log channel");
});
