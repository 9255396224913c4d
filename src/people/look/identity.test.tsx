/*
 * Checks how a person's look turns into a drawn name and avatar: the classes of a painted name,
 * the marks beside it, the choice between moving picture, still picture and photo, the frames, and
 * which updates draw a row again. The cases render through renderSignedIn, with users or service
 * answers where they need them, and then read the page. The avatar cases also replace
 * URL.createObjectURL, so that an address tells what kind of file it stands for.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { Profiler } from "react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Collectible } from "../../../contract/people/collectible-records";
import type { ProfileStyle } from "../../../contract/people/people-records";
import { DEFAULT_PROFILE_STYLE } from "../../../contract/people/profile-style";
import { resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { applyPresences } from "../../application/state/state-changes";
import { knownUsers, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { StyledAvatar, UserAvatar } from "./user-avatar";
import { StyledName, UserDisplayName } from "./user-name";

/**
 * Lays the given fields over the default look, so a case names just what matters to it.
 */
const style = (look: Partial<ProfileStyle>): ProfileStyle => ({ ...DEFAULT_PROFILE_STYLE, ...look });

// Some cases set reducedMotion, which would otherwise carry over into the next test.
afterEach(resetPreferences);

describe("a name", () => {
  const roles = { roleColor: "#ff0000", roleColor2: "#00ff00", toneClass: "name-tone-1" };

  it.each([
    ["two role colours", { ...roles }, "sname grad"],
    ["one role colour", { ...roles, roleColor2: null }, "sname painted"],
    ["no colour", { toneClass: "name-tone-1" }, "sname name-tone-1"],
    [
      "a paint of its own over the role's",
      { ...roles, style: style({ nameColors: ["#0000ff"] }) },
      "sname painted",
    ],
    [
      "a font and an effect",
      { style: style({ nameFont: "pixel", nameEffect: "glow" }), className: "big" },
      "sname nf-pixel ne-glow big",
    ],
  ])("with %s has its classes", async (_, props, classes) => {
    await renderSignedIn(<StyledName name="Ada" {...props} />);
    // Compares the whole string, so order and absence count as well: with role colours,
    // "name-tone-1" must be gone, and it comes back when there is no colour.
    expect(screen.getByText("Ada").className).toBe(classes);
  });

  it("wears the marks that its place asks for", async () => {
    const tag = { orgId: "org", text: "MAKE", color: null };
    const ada = makeUser("ada", { tag, bot: true, profileStyle: style({ shownBadge: "artist" }) });
    // Answers in a fixed order: bot tag, community tag, badge.
    const marks = () => [
      screen.queryByText("BOT") !== null,
      screen.queryByTitle("Community tag MAKE") !== null,
      screen.queryByRole("img", { name: /^Artist:/ }) !== null,
    ];
    const state = { users: knownUsers(ada) };
    await renderSignedIn(<UserDisplayName userId="ada" name="Ada" withMarks />, { state });
    expect(marks()).toEqual([true, true, true]);
    // The first render is still on the page, and its marks would be found in the second search
    // too.
    document.body.replaceChildren();
    await renderSignedIn(<UserDisplayName userId="ada" name="Ada" withMarks hideBadge />, { state });
    // hideBadge takes away the community tag along with the badge, but leaves the bot tag.
    expect(marks()).toEqual([true, false, false]);
  });

  it("says what its badge stands for, until a key or a press elsewhere", async () => {
    await renderSignedIn(<StyledName name="Ada" style={style({ shownBadge: "bug-hunter" })} />);
    // Matched by its ending, because the label is the badge's name, a colon and then the
    // description.
    const badge = screen.getByRole("img", { name: /found a bug Vantro confirmed$/ });
    fireEvent.keyDown(badge, { key: "Enter" });
    // Throws if no card is open, so the line is a check in itself.
    screen.getByRole("status");
    // fireEvent answers false when a handler prevented the default, which shows that the badge
    // kept Escape for itself.
    const isLeftToOthers = fireEvent.keyDown(badge, { key: "Escape" });
    expect([screen.queryByRole("status"), isLeftToOthers]).toEqual([null, false]);
    // Opens the card by a click this time, to try the other way of closing it.
    fireEvent.click(badge);
    fireEvent.pointerDown(document.body);
    expect(screen.queryByRole("status")).toBeNull();
  });
});

describe("an avatar", () => {
  const face = { userId: "ada", name: "Ada", colorIndex: 0 };
  const frame = (assetId: string): Collectible => ({
    id: "ring",
    name: "Ring",
    category: "avatar-frame",
    version: 1,
    recipe: { colors: ["#ff0000", "#00ff00"], pattern: "solid", assetId },
  });
  // Sources in page order, which the comparisons below rely on.
  const pictures = () => [...document.querySelectorAll("img")].map((image) => image.src);

  beforeEach(() => {
    // Puts the blob's type into the address, so a selector such as img[src='blob:image/gif'] tells
    // which file is shown.
    vi.spyOn(URL, "createObjectURL").mockImplementation((blob) => `blob:${(blob as Blob).type}`);
  });

  // With less motion a video gives way to its JPEG poster, whereas a GIF gives way to the plain
  // avatar.
  it.each([
    ["gif", "off", "img[src='blob:image/gif']"],
    ["video", "off", "video[src='blob:video/mp4']"],
    ["video", "on", "img[src='blob:image/jpeg']"],
    ["gif", "on", ".avatar"],
  ] as const)("made of a %s, with less motion %s, shows %s", async (kind, reducedMotion, shown) => {
    updatePreferences({ reducedMotion });
    // Both addresses are answered in every case, so the outcome depends on what the avatar chooses
    // and not on what it can get.
    const answers = {
      "GET /v1/users/ada/avatar-media": "moving",
      "GET /v1/users/ada/avatar-poster": "still",
    };
    // A revision of its own for each case, so that a picture kept under an earlier one can't stand
    // in.
    const media = { kind, rev: Math.random() };
    await renderSignedIn(<StyledAvatar {...face} media={media} size={40} />, { answers });
    await expect.poll(() => document.querySelector(shown)).not.toBeNull();
    // One child means that the picture takes the place of the photo instead of lying over it.
    expect(document.querySelectorAll(".styled-avatar > *")).toHaveLength(1);
  });

  it("that can't be played gives way to its still picture, and that to the photo", async () => {
    const answers = {
      "GET /v1/users/ada/avatar-media": "moving",
      "GET /v1/users/ada/avatar-poster": "still",
    };
    const media = { kind: "video", rev: Math.random() } as const;
    await renderSignedIn(<StyledAvatar {...face} media={media} size={40} />, { answers });
    // Fails whatever is shown, step by step: the error on the video brings the poster, and the
    // error on the poster brings the avatar. Each element has to be waited for, since it appears
    // after a fetch.
    for (const shown of ["video", "img[src='blob:image/jpeg']"]) {
      fireEvent.error(await vi.waitUntil(() => document.querySelector(shown)));
    }
    expect(document.querySelector<HTMLElement>(".styled-avatar > .avatar")?.dataset.initials).toBe("AD");
  });

  it("shows a picture of this device without asking for the stored one", async () => {
    const previewUrl = { url: "blob:own", video: false };
    const media = { kind: "video", rev: 1 } as const;
    const props = { ...face, media, previewUrl, size: 40 };
    const { requests } = await renderSignedIn(<StyledAvatar {...props} />);
    // The media names a stored video, yet the request list stays empty because the preview takes
    // its place.
    expect([pictures(), requests]).toEqual([["blob:own"], []]);
  });

  it("wears a drawn frame and a picture frame at once, in the size that its place needs", async () => {
    const assetId = "a".repeat(64);
    const props = { ...face, decoration: "aurora", collectibles: [frame(assetId)] };
    await renderSignedIn(<StyledAvatar {...props} size={40} />);
    await renderSignedIn(<StyledAvatar {...props} size={92} />);
    updatePreferences({ reducedMotion: "on" });
    await renderSignedIn(<StyledAvatar {...props} size={92} />);
    // All three renders stand on the page together, so the count and the order below cover them
    // all: a size of 40 takes the thumbnail, and 92 the poster, with less motion or without.
    expect(document.querySelectorAll(".deco-aurora svg")).toHaveLength(3);
    expect(pictures().map((source) => source.split("/").at(-1))).toEqual([
      "thumbnail.webp",
      "poster.webp",
      "poster.webp",
    ]);
  });

  it("leaves no trace of a decoration that can't be had", async () => {
    await renderSignedIn(<StyledAvatar {...face} decoration="c_0123456789abcdef" size={40} />);
    const [picture] = document.querySelectorAll("img");
    // Unlike "aurora", which is drawn as an svg, this id is fetched from the service as an image.
    expect(picture?.src).toMatch(/\/v2\/decorations\/c_0123456789abcdef\/image$/);
    // The condition is there for the type; a missing picture has already failed the line above.
    if (picture) fireEvent.error(picture);
    expect(pictures()).toEqual([]);
  });
});

it("draws somebody's name and face again only when their own look changes", async () => {
  const drawn: string[] = [];
  const ada = makeUser("ada", { online: false });
  const users = knownUsers(ada, makeUser("ben"));
  // A Profiler reports when something inside it renders, so drawn collects the id of each row that
  // was drawn again.
  const rows = ["ada", "ben"].map((id) => (
    <Profiler key={id} id={id} onRender={() => drawn.push(id)}>
      <UserAvatar userId={id} name={id} colorIndex={0} size={32} />
      <UserDisplayName userId={id} name={id} />
    </Profiler>
  ));
  const engine = await renderSignedIn(rows, { state: { users } });
  // Forgets the first drawing of both rows, so that the checks see just what the updates cause.
  drawn.length = 0;
  // Ada starts offline and comes online as idle: her presence changes, but nothing that her name
  // or avatar shows here.
  act(() =>
    engine.state.update((state) =>
      applyPresences(state, [{ userId: "ada", online: true, presence: "idle" }]),
    ),
  );
  expect(drawn).toEqual([]);
  // Only her profileStyle differs from the first record, and Ben's record stays the same object,
  // so his row has no reason to draw.
  const painted = { ...ada, profileStyle: style({ nameColors: ["#ff0000"] }) };
  act(() => engine.state.update((state) => ({ ...state, users: { ...state.users, ada: painted } })));
  expect(drawn).toEqual(["ada"]);
});
