import { act, cleanup, render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useRef, useState } from "react";
import { afterEach, beforeEach, expect, test } from "vitest";
import { leadOn } from "../../navigation/leaving";
import { navigateTo, useRoute } from "../../navigation/routes";
import { useFocusTrap } from "./focus";
import { goThere, type Place, useMessageBox } from "./message-boxes";

const CHANNEL = { section: "home", conversationId: "general" } as const;
const THREAD = { ...CHANNEL, panel: "thread", threadRoot: "question" } as const;

function MessageBox(place: Place) {
  const field = useRef<HTMLTextAreaElement>(null);
  useMessageBox(field, place, () => false);
  return (
    <div className="composer">
      <textarea ref={field} aria-label={place.threadRoot ?? place.conversationId ?? ""} />
    </div>
  );
}

let hangUp = () => {};

function Call() {
  const [isOver, setOver] = useState(false);
  hangUp = () => setOver(true);
  return !isOver && <Stage />;
}

function Stage() {
  const stage = useRef<HTMLDivElement>(null);
  useFocusTrap(stage, true);
  return (
    <div ref={stage}>
      <button type="button" onClick={() => hangUp()}>
        Hang up
      </button>
    </div>
  );
}

function Screen() {
  const { conversationId, threadRoot } = useRoute();
  return (
    <>
      <nav>
        <button type="button">Mute</button>
      </nav>
      <main>
        <button type="button">React to a message</button>
        <MessageBox key={conversationId} conversationId={conversationId} threadRoot={null} />
      </main>
      {threadRoot && (
        <aside>
          <button type="button">React to a reply</button>
          <MessageBox conversationId={conversationId} threadRoot={threadRoot} />
        </aside>
      )}
    </>
  );
}

beforeEach(() => {
  navigateTo(CHANNEL);
  render(<Screen />);
});
afterEach(cleanup);

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const written = () =>
  screen
    .getAllByRole<HTMLTextAreaElement>("textbox")
    .map((box) => box.value && `${box.getAttribute("aria-label")}: ${box.value}`)
    .filter(Boolean);
const drawn = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done, 10)));

test.each<[string, () => unknown, string[]]>([
  ["opens the channel", () => {}, ["general: Me"]],
  ["presses something beside it", () => press("Mute"), ["general: Me"]],
  ["opens a thread", () => navigateTo(THREAD), ["question: Me"]],
  [
    "presses something in the channel beside it",
    async () => {
      navigateTo(THREAD);
      await press("React to a message");
    },
    ["question: Me"],
  ],
  [
    "has chosen the channel's own box, and presses a reply",
    async () => {
      navigateTo(THREAD);
      await userEvent.click(await screen.findByRole("textbox", { name: "general" }));
      await press("React to a reply");
    },
    ["question: Me"],
  ],
  [
    "does so in the middle of a message to all",
    async () => {
      navigateTo(THREAD);
      await userEvent.type(await screen.findByRole("textbox", { name: "general" }), "Not ");
      await press("React to a reply");
    },
    ["general: Not Me"],
  ],
])("whoever %s speaks there", async (_, act, expected) => {
  await act();
  await drawn();
  await userEvent.keyboard("Me");
  expect(written()).toEqual(expected);
});

test("whoever is led out of a conversation speaks nowhere until they press something", async () => {
  leadOn(() => navigateTo({ section: "home" }, true));
  leadOn(() => navigateTo({ ...CHANNEL, conversationId: "random" }, true));
  await drawn();
  await userEvent.keyboard("Mona");
  expect(written()).toEqual([]);
  await press("React to a message");
  await userEvent.keyboard("Hello");
  expect(written()).toEqual(["random: Hello"]);
});

test("on a way that takes a while nobody hears them, and it leads no one who has gone elsewhere", async () => {
  const roads = [
    ["garden", () => {}],
    ["kitchen", () => navigateTo({ ...CHANNEL, conversationId: "kitchen" })],
  ] as const;
  for (const [place, goElsewhere] of roads) {
    navigateTo(CHANNEL);
    await drawn();
    let open = () => {};
    const opened = new Promise<void>((resolve) => (open = resolve));
    const arrival = goThere(async (goTo) => {
      await opened;
      goTo({ ...CHANNEL, conversationId: "garden" });
    });
    await userEvent.keyboard("Only for the garden");
    expect(written()).toEqual([]);
    goElsewhere();
    open();
    await arrival;
    await drawn();
    await userEvent.keyboard("Tea?");
    expect(written()).toEqual([`${place}: Tea?`]);
  }
});

test("words for somebody who has hung up, or can't be reached, are for nobody to their end", async () => {
  const refused = () => goThere(() => Promise.reject(new Error("They take no messages."))).catch(() => {});
  const ends: [string, () => unknown, string[]][] = [
    ["the others end the call", () => act(() => hangUp()), []],
    ["nobody is reached", async () => [await press("Hang up"), await refused()], []],
    ["they end it themselves", () => press("Hang up"), ["general: lend me money?"]],
  ];
  for (const [end, happen, expected] of ends) {
    await userEvent.click(screen.getByRole("textbox"));
    const call = render(<Call />);
    await userEvent.keyboard("Can you ");
    await happen();
    await userEvent.keyboard("lend me money?");
    expect([end, ...written()]).toEqual([end, ...expected]);
    call.unmount();
  }
});
