/*
 * Drives the whole appearance page as a user would and checks what ends up in the preferences. The
 * tests share one preference store, which is reset before each of them. Most steps click a control
 * found by its accessible name, so renaming a label in the page breaks the matching test. The
 * community theme test also checks the request that goes to the server.
 */
import { fireEvent, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { getPreferences, resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { renderSignedIn } from "../../testing/signed-in";
import AppearancePage from "./appearance-page";

// Without the reset, a tint or theme chosen in one test would be the starting point of the next.
beforeEach(resetPreferences);

const open = () => renderSignedIn(<AppearancePage title="Appearance" />);
const radio = (name: string) => screen.getByRole<HTMLInputElement>("radio", { name });

test("a look that was chosen is known as such at the next start", async () => {
  await open();
  await userEvent.click(radio("System"));
  await userEvent.click(radio("Indigo"));
  // The two Chosen flags are set beside the values, and they are what tells a choice from a
  // default.
  const chosen = { theme: "system", themeChosen: true, palette: "indigo", paletteChosen: true };
  expect(getPreferences()).toMatchObject(chosen);
});

test("own colours tint at once, and wait while another tint is on", async () => {
  await open();
  // A function, so that the slider is looked up anew for each check.
  const strength = () => screen.getByRole<HTMLInputElement>("slider", { name: "Strength" });
  expect([radio("None").checked, strength().disabled]).toEqual([true, true]);
  await userEvent.click(screen.getByRole("button", { name: "Add a third colour" }));
  // The two default colours of the custom tint, followed by the one the button adds.
  const own = ["#ff6b4a", "#a855f7", "#22d3ee"];
  expect(getPreferences()).toMatchObject({ vibe: "custom", vibeCustom: own });
  expect([radio("None").checked, strength().disabled]).toEqual([false, false]);
  await userEvent.click(radio("Jade"));
  // Choosing a ready-made tint replaces vibe but must leave the own colours stored.
  expect(getPreferences()).toMatchObject({ vibe: "jade", vibeCustom: own });
  // Labels count from 1, so "Custom colour 2" is index 1 of the list. The edit also switches the
  // tint from jade back to custom.
  fireEvent.input(screen.getByLabelText("Custom colour 2"), { target: { value: "#000000" } });
  expect(getPreferences()).toMatchObject({ vibe: "custom", vibeCustom: [own[0], "#000000", own[2]] });
  await userEvent.click(radio("None"));
  expect(getPreferences().vibe).toBeNull();
  expect(getPreferences().vibeCustom).toHaveLength(3);
});

test("whether communities show their own colours holds on all devices", async () => {
  const place = "/v1/me/preferences/personal";
  // The same document answers the GET and the PUT, so the server's reply doesn't echo the change.
  // The test therefore looks at the body that was sent.
  const document = { workspaceId: "personal", rev: 1, prefs: { starred: [], sections: [], collapsed: [] } };
  const engine = await renderSignedIn(<AppearancePage title="Appearance" />, {
    state: { server: { features: ["community-settings"] } as never },
    answers: { [`GET ${place}`]: document, [`PUT ${place}`]: document },
  });
  await userEvent.click(screen.getByRole("switch", { name: "Show community themes" }));
  const sent = () => engine.requests.find(({ route }) => route === `PUT ${place}`)?.body;
  // The PUT goes out some time after the click, and until then sent() is undefined, so the check
  // is repeated until it holds.
  await vi.waitFor(() => expect(sent()).toMatchObject({ prefs: { communityThemes: false } }));
  expect(getPreferences().communityColors).toBe(false);
});

test("comfort is put back without touching the colours", async () => {
  const comfort = { density: "compact", lineSpacing: "relaxed", reducedMotion: "on", highContrast: true };
  // The last two values aren't comfort settings. They differ from what a full reset would be
  // expected to give, so they show that the button leaves them alone.
  updatePreferences({ ...(comfort as object), vibe: "jade", railDmBubbles: false });
  await open();
  await userEvent.click(screen.getByRole("button", { name: "Reset comfort controls" }));
  expect(getPreferences()).toMatchObject({
    density: "comfortable",
    lineSpacing: "normal",
    reducedMotion: "system",
    highContrast: false,
    vibe: "jade",
    railDmBubbles: false,
  });
});
