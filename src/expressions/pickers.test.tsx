import { fireEvent, screen, waitFor, within } from "@testing-library/react";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { CustomExpression } from "../../contract/communities/expression-records";
import type { ServerInfo } from "../../contract/server-info";
import { ApiError } from "../application/api/api";
import { makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import EmojiPicker from "./emoji/emoji-picker";
import ExpressionPicker, { type ExpressionPickerProps } from "./expression-picker";
import { BuiltInStickerView } from "./stickers/sticker";

/** What the page's own file of emoji says. */
const GROUPS = [
  { id: "smileys", items: [["😀", "grinning face", "happy", 1]] },
  { id: "people", items: [["👋", "waving hand", "hello", 1, ["👋🏻", "👋🏼", "👋🏽", "👋🏾", "👋🏿"]]] },
];

beforeEach(() => {
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", (address: string) =>
    address === "/emoji.json" ? Promise.resolve(Response.json({ groups: GROUPS })) : fetch(address),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
});

const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByRole("searchbox", { name: label }), { target: { value } });

function expression(id: string, given: Partial<CustomExpression> = {}): CustomExpression {
  const plain = { id, orgId: "o1", kind: "emoji" as const, name: id, animated: false, sha256: "", size: 1 };
  return { ...plain, createdAt: 1, ...given };
}

test("emoji are found by name, picked in the chosen tone and remembered", async () => {
  const onPick = vi.fn();
  const community = { expressions: [expression("hand_wave")], limits: { emoji: 50, sticker: 20 } };
  await renderSignedIn(<EmojiPicker onPick={onPick} community={community} />);
  await screen.findByRole("button", { name: "grinning face" });
  press("Skin tone");
  fireEvent.click(screen.getByRole("radio", { name: "Dark skin tone" }));
  type("Search emoji", "wav");
  expect(within(screen.getByRole("region", { name: "Search results" })).getByRole("button").textContent).toBe(
    "👋🏿",
  );
  fireEvent.keyDown(screen.getByRole("searchbox"), { key: "Enter" });
  press("waving hand");
  expect(onPick.mock.calls).toEqual([[":hand_wave:"], ["👋🏿"]]);
  type("Search emoji", "zebra");
  screen.getByText("No emoji match “zebra”");
  type("Search emoji", "");
  expect(within(screen.getByRole("region", { name: "Recently used" })).getByRole("button").textContent).toBe(
    "👋🏿",
  );
});

const server = { features: ["community-expressions"] } as unknown as ServerInfo;

async function openPicker(given: Partial<ExpressionPickerProps>, answers: Record<string, unknown> = {}) {
  const props: ExpressionPickerProps = {
    anchor: document.body,
    tab: "emoji",
    onTab: vi.fn(),
    onClose: vi.fn(),
    canSend: true,
    allowedTabs: ["emoji", "gifs", "stickers"],
    onEmoji: vi.fn(),
    onGif: vi.fn(),
    onSticker: vi.fn(),
    onAnimoji: vi.fn(),
    library: { currentOrgId: "o1", externalAllowed: true },
    community: { onEmoji: vi.fn(), onSticker: vi.fn() },
    ...given,
  };
  const state = { server, orgs: [makeOrg("o1"), makeOrg("o2")] };
  const engine = await renderSignedIn(<ExpressionPicker {...props} />, { state, answers });
  return { engine, props };
}

test.each<[string, Partial<ExpressionPickerProps>, string[]]>([
  ["everywhere else", {}, ["Emoji", "GIFs", "Stickers"]],
  ["in a channel for text", { allowedTabs: ["emoji"] }, ["Emoji"]],
  ["where the user can't post", { canSend: false, tab: "gifs" }, ["Emoji"]],
])("the picker offers only what may be sent: %s", async (_, given, labels) => {
  await openPicker(given);
  const tabs = within(screen.getByRole("tablist", { name: "Pick from" })).getAllByRole("tab");
  expect(tabs.map(({ textContent }) => textContent)).toEqual(labels);
});

test("the library has the usable emoji of all communities that are allowed, in three orders", async () => {
  const lists = {
    "GET /v1/orgs/o1/expressions": {
      expressions: [expression("zoo"), expression("old", { locked: "plan" })],
    },
    "GET /v1/orgs/o2/expressions": { expressions: [expression("ant", { orgId: "o2" })] },
  };
  const { props, engine } = await openPicker({}, lists);
  const names = () =>
    screen.queryAllByRole("button", { name: /^:/ }).map((button) => button.getAttribute("aria-label"));
  await waitFor(() => expect(names()).toEqual([":zoo:"]));
  fireEvent.change(screen.getByRole("combobox", { name: "Expression community" }), { target: { value: "" } });
  expect(names()).toEqual([":ant:", ":zoo:"]);
  press("Favorite zoo");
  press("Favorites");
  await waitFor(() => expect(names()).toEqual([":zoo:"]));
  press("Recent");
  screen.getByText("Expressions you use appear here.");
  press("All");
  press(":ant:");
  expect(props.community.onEmoji).toHaveBeenCalledWith(expect.objectContaining({ id: "ant" }));
  await waitFor(() => expect(engine.state.get().nav.personal?.expressionRecents).toEqual(["ant"]));
});

const gif = { url: "https://media.tenor.com/x.gif", width: 2, height: 1 };
const tenor = { configured: true, provider: "tenor", attribution: "By Tenor" };

test.each([
  ["emoji", "Search emoji", /face|hand|👋/],
  ["gifs", "Search GIFs", /^Send GIF/],
  ["stickers", "Search community expressions", /^Send sticker/],
] as const)(
  "in the grid of %s, Tab stops once, and the arrow keys lead on and back",
  async (tab, search, names) => {
    const results = ["1", "2"].map((id) => ({ id, title: id, preview: gif, gif }));
    await openPicker(
      { tab },
      {
        "GET /v1/gifs/status": tenor,
        "POST /v1/gifs/trending": { results, next: null },
        "GET /v1/orgs/o1/expressions": { expressions: [] },
        "GET /v1/orgs/o2/expressions": { expressions: [] },
      },
    );
    const cells = await within(screen.getByRole("tabpanel")).findAllByRole("button", { name: names });
    const [cell, other] = cells;
    expect(cells.filter(({ tabIndex }) => tabIndex === 0)).toEqual([cell]);
    const field = screen.getByRole("searchbox", { name: search });
    const steps: [key: string, focused?: HTMLElement][] = [
      ["ArrowDown", cell],
      ["ArrowRight", other],
      ["ArrowLeft", cell],
      ["ArrowUp", field],
    ];
    await waitFor(() => expect(document.activeElement).toBe(field));
    for (const [key, focused] of steps) {
      fireEvent.keyDown(document.activeElement ?? document.body, { key });
      expect([key, document.activeElement]).toEqual([key, focused]);
    }
    // Letters look for something, wherever they are typed.
    within(screen.getByRole("tablist", { name: "Pick from" }))
      .getByRole("tab", { selected: true })
      .focus();
    fireEvent.keyDown(document.activeElement ?? document.body, { key: "a" });
    expect(document.activeElement).toBe(field);
  },
);

test("a GIF can be sought before it is known where they come from", async () => {
  await openPicker({ tab: "gifs" }, { "GET /v1/gifs/status": () => new Promise(() => {}) });
  type("Search GIFs", "cat");
});

test("typing on asks for GIFs once, and a failure can be tried again", async () => {
  const states = [new ApiError(0, "network", "No network."), tenor];
  const { engine, props } = await openPicker(
    { tab: "gifs" },
    {
      "GET /v1/gifs/status": () => states.shift(),
      "POST /v1/gifs/trending": { results: [], next: null },
      "POST /v1/gifs/search": new ApiError(503, "down", "The search is down."),
    },
  );
  await screen.findByText("No network.");
  press("Retry");
  await screen.findByText("No GIFs found.");
  type("Search GIFs", "cat");
  type("Search GIFs", "cats ");
  await screen.findByText("The search is down.");
  engine.answers["POST /v1/gifs/search"] = { results: [{ id: "1", preview: gif, gif }], next: null };
  press("Retry");
  fireEvent.click(await screen.findByRole("button", { name: "Send GIF: GIF" }));
  expect(props.onGif).toHaveBeenCalledWith(expect.objectContaining({ id: "1" }), "tenor");
  const asked = engine.requests.filter(({ route }) => route === "POST /v1/gifs/search");
  expect(asked.map(({ body }) => body)).toEqual([{ q: "cats" }, { q: "cats" }]);
});

test("a sticker that only a newer version has shows its words", async () => {
  const newer = { pack: "work", id: "from-the-future" };
  await renderSignedIn(
    <>
      <BuiltInStickerView sticker={newer} fallback="🛸 Soon" />
      <BuiltInStickerView sticker={{ pack: "work", id: "shipped" }} fallback="" />
    </>,
  );
  screen.getByText("🛸 Soon");
  expect(screen.getByRole("img", { name: "Sticker: Shipped!" }).className).toContain("motion-rise");
});
