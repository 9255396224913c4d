/*
 * Walks through the import dialog as a person would, with a stubbed desktop bridge and canned
 * answers of the service. The bridge keeps the dialog on the page during authorization, where a
 * browser would navigate away. One test covers authorizations that fail, the other a whole run
 * from connecting to the finished import, and then looks at the request bodies that were sent.
 */
import { screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, onTestFinished, test, vi } from "vitest";
import { DISCORD_ORIGIN } from "../../../contract/deployment";
import { ApiError } from "../../application/api/api";
import { renderSignedIn } from "../../testing/signed-in";
import { DiscordImportDialog } from "./discord-import-dialog";
import { DISCORD_IMPORT_DEFAULTS } from "./review-step";

/**
 * Waits for the button to appear, so that a test can press through steps that load in between.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));
const CONNECTION = { id: "c1", guildId: "7", guildName: "Owls", verifiedAt: 1, expiresAt: 2 };
const STATUS = { configured: true, connections: [] };
/**
 * Two items to create and one to skip, which is why the preview says "2 to make" and not 3.
 */
const ITEMS = [
  { key: "role:1", kind: "role", name: "Watch", action: "create" },
  { key: "channel:1", kind: "channel", name: "nest", action: "create" },
  { key: "emoji:1", kind: "emoji", name: "owl", action: "skip", note: "There is one already." },
];

/**
 * The stub is taken away when the test ends, even if it fails; otherwise later tests would run as
 * if in the desktop app.
 */
function fakeDesktop(authorize: () => Promise<unknown>) {
  const desktop = { discordAuthorize: vi.fn(authorize), cancelDiscord: vi.fn(async () => {}) };
  vi.stubGlobal("vantroDesktop", desktop);
  onTestFinished(() => void vi.unstubAllGlobals());
  return desktop;
}

// The number is how often the desktop app may be asked to authorize. The address elsewhere is
// refused before that, so 0; the one at DISCORD_ORIGIN gets there once and is then rejected. Both
// end in the same message.
test.each([
  ["an address elsewhere", "https://discord.example/oauth2/authorize", 0],
  ["a person who gives up", `${DISCORD_ORIGIN}/oauth2/authorize`, 1],
])("%s leads back to the start", async (_, url, visits) => {
  const desktop = fakeDesktop(() => Promise.reject(new Error("Discord authorization cancelled.")));
  await renderSignedIn(<DiscordImportDialog returned={null} onClose={() => {}} />, {
    answers: { "GET /v1/discord/status": STATUS, "POST /v1/discord/connect": { url } },
  });
  await press("Connect Discord");
  const alert = await screen.findByRole("alert");
  expect(alert.textContent).toBe("Couldn't start connecting Discord. Try again.");
  expect(desktop.discordAuthorize).toHaveBeenCalledTimes(visits);
  // The button has to be usable again, or the person couldn't try once more.
  expect(screen.getByRole("button", { name: "Connect Discord" })).toHaveProperty("disabled", false);
});

test("a server is connected, chosen from and followed to the end, also after the page has lost sight of it", async () => {
  // The null `guildId` is there to show that it is left out of the callback's body, which is
  // compared below.
  fakeDesktop(async () => ({ code: "abc", state: "xyz", guildId: null }));
  const about = { id: "i1", guildId: "7", guildName: "Owls", orgId: "o1", options: DISCORD_IMPORT_DEFAULTS };
  const state = (status: string, done: number) => ({
    import: {
      ...about,
      status,
      counts: { total: 1, done, failed: 0, skipped: 0, pending: 1 - done },
      createdAt: 1,
    },
    items: [{ key: "role:1", kind: "role", name: "Watch", status: "queued" }],
  });
  // Handed out one per look. The first "running" sets off a second look by itself, the 503 stops
  // the looking until "Check again" is pressed, and then "running" leads on to "completed".
  const looks = [state("running", 0), new ApiError(503, "", ""), state("running", 0), state("completed", 1)];
  const engine = await renderSignedIn(<DiscordImportDialog returned={null} onClose={() => {}} />, {
    answers: {
      "GET /v1/discord/status": STATUS,
      "POST /v1/discord/connect": { url: `${DISCORD_ORIGIN}/oauth2/authorize` },
      "POST /v1/discord/callback": { connection: CONNECTION },
      "GET /v1/discord/connections/c1/preview": {
        guild: { id: "7", name: "Owls" },
        items: ITEMS,
        excluded: ["mail"],
      },
      "POST /v1/discord/imports": state("running", 0),
      "GET /v1/discord/imports/i1": () => looks.shift(),
    },
  });
  await press("Connect Discord");
  await screen.findByText("Preview: 2 to make");
  expect(screen.getByRole("radio", { name: "One I run" })).toHaveProperty("disabled", true);
  // Permissions are pressed first and roles second. The body sent must have both options false, so
  // switching roles off takes their permissions along.
  await userEvent.click(screen.getByRole("switch", { name: /^Also what each role may do/ }));
  await userEvent.click(screen.getByRole("switch", { name: "Roles (names and colours)" }));
  // Without roles only the channel is left of the two items to create, hence "1 item".
  await press("Import 1 item");
  await press("Check again");
  await screen.findByText("Import finished");
  // A newer service may know of more states.
  screen.getByText("queued");
  const bodyOf = (route: string) => engine.requests.find((request) => request.route === route)?.body;
  expect(bodyOf("POST /v1/discord/callback")).toEqual({ code: "abc", state: "xyz" });
  expect(bodyOf("POST /v1/discord/imports")).toEqual({
    connectionId: "c1",
    destination: { name: "Owls" },
    options: { ...DISCORD_IMPORT_DEFAULTS, roles: false, rolePermissions: false },
  });
});
