/** What only a real browser can tell of the page's ground: where overlays open, where the focus goes, what can be read. */
import { fileURLToPath } from "node:url";
import { afterAll, beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { openBrowser } from "../service/testing/media-page";
import type { fitImageToJpeg } from "../src/media/pictures/fit-image";
import { buildPage, openBuilt } from "./built-page";

declare global {
  interface Window {
    fitImageToJpeg: typeof fitImageToJpeg;
  }
}

const browser = await openBrowser();
afterAll(() => browser.close());
const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
await openBuilt(page, await buildPage("application/ui/testing/overlay-page.tsx"));
beforeEach(async () => {
  await page.reload();
  await button("Menu").waitFor();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const item = (name: string) => page.getByRole("menuitem", { name, exact: true });
const overlays = () => page.locator(".dialog, .menu").count();
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** The name of what the next key goes to. */
const focused = () =>
  page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent?.trim());

describe("a dialog", () => {
  it("opens before its point, inside the window, and keeps the focus until it closes", async () => {
    await button("Profile").click();
    const box = await page.getByRole("dialog").boundingBox();
    expect(box).toMatchObject({ x: 1000 - 12 - 480, width: 480 });
    expect((box?.y ?? 0) + (box?.height ?? 0)).toBeCloseTo(792, 0);
    expect(await focused()).toBe("Close");
    await press("Shift+Tab");
    expect(await focused()).toBe("Delete");
    await press("Tab");
    expect(await focused()).toBe("Close");
    await page.getByRole("dialog").evaluate((dialog) => dialog.focus());
    await press("Shift+Tab");
    expect(await focused()).toBe("Delete");
    await press("Escape");
    expect([await overlays(), await focused()]).toEqual([0, "Profile"]);
  });

  it("closes before the one under it, and both together give the focus back", async () => {
    await button("Profile").click();
    await button("Delete").click();
    expect(await overlays()).toBe(2);
    await press("Escape");
    expect([await overlays(), await focused()]).toEqual([1, "Delete"]);
    await press("Enter");
    await button("Yes").click();
    expect([await overlays(), await focused()]).toEqual([0, "Profile"]);
  });

  it("stays when Escape closes the list of a choice in it", async () => {
    await button("Profile").click();
    await page.getByLabel("Size").click();
    await press("Escape");
    expect(await page.locator("select:open").count()).toBe(0);
    expect(await overlays()).toBe(1);
  });

  it("outlines the option that has the focus when the user asks for more contrast", async () => {
    await page.evaluate(() => Object.assign(document.documentElement.dataset, { contrast: "high" }));
    await button("Profile").click();
    await page.getByLabel("Size").focus();
    await press("Enter", "ArrowDown");
    const [name, outline] = await page.evaluate(() => {
      const option = document.activeElement ?? document.body;
      return [option.textContent, getComputedStyle(option).outlineStyle];
    });
    expect([name, outline]).toEqual(["Large", "solid"]);
  });
});

describe("a menu", () => {
  it("answers the keys, and a dialog that it opened returns to its button", async () => {
    await button("Menu").focus();
    await press("Enter");
    expect(await focused()).toBe("Rename");
    await press("ArrowUp", "ArrowUp", "ArrowRight");
    expect(await focused()).toBe("Muted");
    await press("ArrowLeft");
    expect([await overlays(), await focused()]).toEqual([1, "More"]);
    await press("ArrowUp", "Enter");
    expect([await overlays(), await focused()]).toEqual([1, "Close"]);
    await press("Escape");
    expect([await overlays(), await focused()]).toEqual([0, "Menu"]);
  });

  it("shows a switch in a submenu as it stands, and closes as a whole after another choice", async () => {
    await button("Menu").click();
    await item("More").click();
    const muted = page.getByRole("menuitemcheckbox", { name: "Muted" });
    await muted.click();
    expect(await muted.getAttribute("aria-checked")).toBe("true");
    await item("Copy").click();
    expect(await overlays()).toBe(0);
    expect(await page.locator("output").textContent()).toBe(" copied");
  });

  it("keeps a submenu open for a pointer that crosses other items on its way there", async () => {
    await button("Menu").click();
    await item("More").hover();
    await item("Copy").waitFor();
    // On a busy machine this pointer is slower than any hand: the page's time waits for it.
    await page.clock.install({ time: 0 });
    await page.clock.pauseAt(1000);
    onTestFinished(() => page.clock.resume());
    await item("Leave").hover();
    await item("Copy").hover();
    await page.clock.runFor(1000);
    expect(await overlays()).toBe(2);
  });

  it("closes when its own button is pressed again", async () => {
    await button("Menu").click();
    const box = await button("Menu").boundingBox();
    await page.mouse.click((box?.x ?? 0) + 5, (box?.y ?? 0) + 5);
    expect(await overlays()).toBe(0);
  });

  it("opens at a right click, but not for one in a dialog that the row has opened", async () => {
    await page.getByText("Row").click({ button: "right", position: { x: 9, y: 5 } });
    const row = await page.getByText("Row").boundingBox();
    expect(await page.getByRole("menu").boundingBox()).toMatchObject({ x: (row?.x ?? 0) + 9 });
    await press("Escape");
    await button("Profile").click();
    await page.getByText("Some words").click({ button: "right" });
    expect(await page.getByRole("menu").count()).toBe(0);
  });
});

it("a chosen picture is cropped around its centre, and clear parts turn white", async () => {
  const colours = await page.evaluate(async () => {
    // Red at both ends, then blue, with a clear middle.
    const source = new OffscreenCanvas(400, 100);
    const drawing = source.getContext("2d");
    for (const [colour, left, width] of [
      ["red", 0, 400],
      ["blue", 150, 100],
    ] as const) {
      if (drawing) drawing.fillStyle = colour;
      drawing?.fillRect(left, 0, width, 100);
    }
    drawing?.clearRect(190, 0, 20, 100);
    const file = new File([await source.convertToBlob()], "logo.png", { type: "image/png" });
    const jpeg = await window.fitImageToJpeg(file, 50, 50, 100_000, "Too large");
    const picture = await createImageBitmap(new Blob([new Uint8Array(jpeg)]));
    const result = new OffscreenCanvas(50, 50).getContext("2d");
    result?.drawImage(picture, 0, 0);
    const at = (x: number) =>
      [...(result?.getImageData(x, 25, 1, 1).data ?? [])].map((part) => Math.round(part / 255));
    const refusal = await window
      .fitImageToJpeg(file, 50, 50, 10, "Too large")
      .catch(({ message }) => message);
    return [picture.width, at(2), at(25), at(47), refusal];
  });
  expect(colours).toEqual([50, [0, 0, 1, 1], [1, 1, 1, 1], [0, 0, 1, 1], "Too large"]);
});

it("messages follow the choices of density, size and layout", async () => {
  await page.addStyleTag({
    path: fileURLToPath(new URL("../src/conversation/message/message-row.css", import.meta.url)),
  });
  const measured = await page.evaluate(() => {
    const root = document.documentElement;
    Object.assign(root.dataset, {
      density: "compact",
      textSize: "large",
      lineSpacing: "relaxed",
      messageLayout: "bubbles",
    });
    document.body.innerHTML = `
      <div class="message-row run-start">
        <div class="message-row-gutter"></div>
        <div class="message-row-body"><p class="message-text">${"Many words ".repeat(99)}</p></div>
      </div>
      <div class="message-row own">
        <div class="message-row-gutter"><i class="message-row-picture">A</i></div>
        <div class="message-row-body"><p class="message-text">Mine</p></div>
      </div>`;
    const [first, own] = document.querySelectorAll(".message-row");
    const [text, mine] = document.querySelectorAll(".message-text");
    if (!first || !own || !text || !mine) return null;
    const { paddingTop, paddingBottom, marginTop } = getComputedStyle(first);
    const { fontSize, lineHeight } = getComputedStyle(text);
    return {
      row: [marginTop, paddingTop, paddingBottom, getComputedStyle(own).paddingTop],
      text: [fontSize, lineHeight],
      bubble: text.getBoundingClientRect().width,
      isMineAtTheEnd:
        mine.getBoundingClientRect().right === own.lastElementChild?.getBoundingClientRect().right,
      avatars: document.querySelector(".message-row-picture")?.getClientRects().length,
    };
  });
  expect(measured).toEqual({
    row: ["3px", "4px", "1px", "1px"],
    text: ["17px", "31.45px"],
    bubble: 600,
    isMineAtTheEnd: true,
    avatars: 0,
  });
});

const SURFACES = ["canvas", "sidebar", "page", "surface", "surface-raised", "surface-sunken"];
/** What may lie over a surface, under text. */
const SHADES = ["hover", "accent-soft", "mention"];
const NAMES = Array.from({ length: 8 }, (_, tone) => `name-${tone}`);
const TEXTS = ["text", "text-secondary", "text-faint"];

/** The colour that must be read, the layers under it, and the least ratio between them. */
const PAIRS: [string, string[], number][] = [
  ...SURFACES.flatMap((surface): [string, string[], number][] => [
    ...[...TEXTS, "text-quiet", "accent-text", "danger", "success", "warning", ...NAMES].map(
      (text): [string, string[], number] => [text, [surface], 4.5],
    ),
    ...SHADES.flatMap((shade) =>
      TEXTS.map((text): [string, string[], number] => [text, [surface, shade], 4.5]),
    ),
    ["accent-text", [surface, "accent-soft"], 4.5],
    ["focus", [surface], 3],
    ["border-strong", [surface], 3],
  ]),
  ...[...TEXTS, "accent-text"].map((text): [string, string[], number] => [text, ["own-bubble"], 4.5]),
  ["on-accent", ["accent"], 4.5],
  ["on-accent", ["accent-strong"], 4.5],
  ["on-rail", ["rail"], 4.5],
  ["rail-current", ["rail"], 4.5],
  ["on-badge", ["badge"], 4.5],
  ["on-danger-fill", ["danger-fill"], 4.5],
  ["danger", ["danger-soft"], 4.5],
  ["success", ["success-soft"], 4.5],
  ["warning", ["warning-soft"], 4.5],
];

it("every text can be read in every theme and palette", async () => {
  const tooFaint = await page.evaluate((pairs) => {
    const root = document.documentElement;
    const canvas = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
    if (!canvas) return ["no canvas"];
    /** The luminance of these colours over each other. */
    const luminance = (tokens: string[]) => {
      for (const token of tokens) {
        document.body.style.color = `var(--${token})`;
        canvas.fillStyle = getComputedStyle(document.body).color;
        canvas.fillRect(0, 0, 1, 1);
      }
      const [red = 0, green = 0, blue = 0] = [...canvas.getImageData(0, 0, 1, 1).data].map((part) =>
        part <= 10 ? part / 3294.6 : ((part / 255 + 0.055) / 1.055) ** 2.4,
      );
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    };
    const failures: string[] = [];
    for (const theme of ["light", "dark", "black"]) {
      for (const palette of ["vantro", "midnight", "charcoal", "indigo", "plum", "amber"]) {
        Object.assign(root.dataset, { theme, palette });
        for (const [text, ground, least] of pairs) {
          const [dark = 0, light = 0] = [luminance(ground), luminance([...ground, text])].sort(
            (a, b) => a - b,
          );
          const ratio = (light + 0.05) / (dark + 0.05);
          if (ratio < least)
            failures.push(`${theme} ${palette}: ${text} on ${ground.join("+")} ${ratio.toFixed(2)}`);
        }
      }
    }
    return failures;
  }, PAIRS);
  expect(tooFaint).toEqual([]);
});
