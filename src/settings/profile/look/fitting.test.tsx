/** Trying things on: the collection's studio and the picker of decorations. */
import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { DEFAULT_PROFILE_STYLE } from "../../../../contract/people/profile-style";
import { ApiError } from "../../../application/api/api";
import type { OwnUser } from "../../../people/own-user";
import { ME } from "../../../testing/engine";
import { makeUser } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { COLLECTIBLE_CATEGORY_LABELS } from "../collectibles/category-labels";
import CollectiblesStudio from "../collectibles/collectibles-studio";
import DecorationDialog from "./decoration-dialog";
import NameStyleDialog from "./name-style-dialog";

/**
 * Builds a catalogue entry that is free, active and an avatar frame. `given` is spread last, so a
 * test states just the fields that differ.
 */
const item = (id: string, given: object = {}) => ({
  id,
  name: id,
  category: "avatar-frame",
  version: 1,
  recipe: { colors: ["#112233", "#445566"], pattern: "solid", frame: "ember" },
  description: "",
  rarity: "rare",
  acquisitionType: "free",
  price: 0,
  currency: "EMBERS",
  isActive: true,
  isFeatured: false,
  availableFrom: null,
  availableUntil: null,
  supportedPlatforms: ["web"],
  ...given,
});
/**
 * An inventory entry is tied to a catalogue item by its id alone: `owned("ring")` is what makes
 * `item("ring")` count as collected.
 */
const owned = (id: string) => ({
  decoration_id: id,
  acquired_at: 1,
  acquisition_source: "free",
  is_favorite: 0,
});

/**
 * Waits for the button to appear before clicking. A string must match the whole accessible name,
 * so "Apply" doesn't hit "Apply look"; tiles whose name holds further words are found by a pattern
 * such as /^ring/.
 */
const press = async (name: string | RegExp) =>
  await userEvent.click(await screen.findByRole("button", { name }));

it("wears only what is owned, and leaves the categories alone that weren't touched", async () => {
  const user = { ...makeUser(ME.userId), aboutMe: null, profileBanner: null } as unknown as OwnUser;
  const saved = { profileStyle: DEFAULT_PROFILE_STYLE, styleRevision: "4" };
  // Costs 40 and is missing from the inventory below, so it can be tried on but not applied.
  const priced = item("halo", { acquisitionType: "purchase", price: 40 });
  const engine = await renderSignedIn(<CollectiblesStudio user={user} onClose={() => {}} />, {
    answers: {
      "GET /v2/users/me/profile-customization": saved,
      "PATCH /v2/users/me/profile-customization": { ...saved, styleRevision: "5" },
      "GET /v2/users/me/profile-collectibles": { inventory: [owned("ring")] },
      "GET /v2/profile-collectibles": { items: [item("ring"), priced], next: null },
    },
  });
  // The element is kept and its `disabled` is read again later, which works as long as React
  // updates the same node between the steps.
  const apply = await screen.findByRole<HTMLButtonElement>("button", { name: "Apply look" });
  await press(/^halo/);
  await screen.findByText("Collect every selected item before applying.");
  // An unowned item blocks applying, and since this one has a price, no button offers to collect
  // it for free.
  expect([apply.disabled, screen.queryByRole("button", { name: "Collect for free" })]).toEqual([true, null]);
  // Ring is in the same category as halo and takes its place, which leaves an owned item selected
  // and lets the look be applied.
  await press(/^ring/);
  await userEvent.click(apply);
  await screen.findByText("Your look is saved across your devices.");
  const sent = engine.requests.filter(({ route }) => route.startsWith("PATCH"));
  // Exactly one request may go out, with the one slot that was touched and the revision that was
  // loaded. A body listing further categories would fail here.
  expect(sent.map(({ body }) => body)).toEqual([
    { baseStyleRevision: "4", slots: { "avatar-frame": "ring" } },
  ]);
  // The choice is now the saved one, so there is nothing left to apply.
  expect(apply.disabled).toBe(true);
});

it("shows no frames under the name of another category that can't be loaded", async () => {
  const user = { ...makeUser(ME.userId), aboutMe: null, profileBanner: null } as unknown as OwnUser;
  const refusal = new ApiError(503, "busy", "Come back later.");
  await renderSignedIn(<CollectiblesStudio user={user} onClose={() => {}} />, {
    answers: {
      "GET /v2/users/me/profile-customization": { profileStyle: DEFAULT_PROFILE_STYLE, styleRevision: "4" },
      "GET /v2/users/me/profile-collectibles": { inventory: [] },
      "GET /v2/profile-collectibles": ({ route }: { route: string }) => {
        // Only the request for avatar frames succeeds. The switch to badges below therefore fails
        // with the 503, after frames have already been shown.
        if (!route.includes("avatar-frame")) throw refusal;
        return { items: [item("ring")], next: null };
      },
    },
  });
  await screen.findByRole("button", { name: /^ring/ });
  await press(COLLECTIBLE_CATEGORY_LABELS.badge);
  await screen.findByText("Come back later.");
  // The ring tile from the first category must be gone, or it would pass for a badge beside the
  // error.
  expect(screen.queryByRole("button", { name: /^ring/ })).toBeNull();
});

it("takes a star back that can't be kept, and hands over what was chosen", async () => {
  const onApply = vi.fn();
  // Fits the `face` of a `Wearer`: the name and colour index are given, and there is no photo.
  const face = { userId: ME.userId, name: "Me", colorIndex: 0, photoRev: null };
  const dialog = (
    <DecorationDialog
      who={{ face, media: null, username: "me" }}
      style={DEFAULT_PROFILE_STYLE}
      onApply={onApply}
      onClose={() => {}}
    />
  );
  // The catalogue is empty, so Ember and Frost can only come from the frames built into the
  // picker. Frost starts out as a favourite, and the attempt to add Ember is refused with a 409.
  await renderSignedIn(dialog, {
    state: { server: { features: ["decoration-favorites"] } as never },
    answers: {
      "GET /v2/decorations": { decorations: [], classic: [], templateUrl: "/template" },
      "GET /v2/decorations/favorites": { favorites: ["frost"] },
      "PUT /v2/decorations/favorites/ember": new ApiError(
        409,
        "limit_reached",
        "You can't keep more favourites.",
      ),
    },
  });
  await press("Add Ember to favourites");
  await screen.findByText("You can't keep more favourites.");
  // After the refusal the button must offer to add Ember again; had the star stayed on, its name
  // would begin with "Remove".
  await screen.findByRole("button", { name: "Add Ember to favourites" });
  await press("★ Favourites");
  // Under the favourites filter Frost alone remains. The tile is looked up by its title, which is
  // exactly the label, whereas the star's title is a general phrase.
  await waitFor(() => expect(screen.queryByTitle("Ember")).toBeNull());
  await userEvent.click(screen.getByTitle("Frost"));
  await press("Apply");
  // One call with one argument: picking a tile reports nothing by itself, and Apply hands over the
  // id rather than a whole style.
  expect(onApply.mock.calls).toEqual([["frost"]]);
});

it("names each font, and hands over the chosen one", async () => {
  const onApply = vi.fn();
  const face = { userId: ME.userId, name: "Me", colorIndex: 0, photoRev: null };
  const who = { face, media: null, username: "me" };
  const parts = { who, style: DEFAULT_PROFILE_STYLE, onApply, onClose: () => {} };
  await renderSignedIn(<NameStyleDialog {...parts} />);
  // The first pick is replaced by the second, so only the later font may be handed over.
  await press("Vantro");
  await press("Code");
  await press("Apply");
  // Matches a part of the patch, leaving the dialog free to send other fields of the name style
  // along. The font labelled "Code" has the key "mono".
  expect(onApply.mock.calls).toMatchObject([[{ nameFont: "mono" }]]);
});
