import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { getPreferences, resetPreferences, updatePreferences } from "../../preferences/prefs";
import { linkWarning } from "./link-warning";
import { SafeLink } from "./safe-link";

beforeEach(resetPreferences);

test.each([
  ["https://[", "can't be read"],
  ["mailto:anna@example.com", "no website name"],
  ["https://bank.example@www.evil.example/", "It goes to evil.example."],
  ["https://user@xn--80ak6aa92e.com", "before “@”"],
  ["https://xn--80ak6aa92e.com", "other alphabets that can look like familiar ones: xn--80ak6aa92e.com."],
  ["http://192.168.0.1", "bare IP number"],
  ["https://[::1]/", "bare IP number"],
  ["http://example.com", "isn't encrypted"],
  ["https://a.b.c.d.evil.example", "check the end of it, evil.example."],
  ["https://a.b.c.evil.example", null],
])("%s: %s", (address, warning) => {
  if (warning === null) expect(linkWarning(address)).toBeNull();
  else expect(linkWarning(address)).toContain(warning);
});

const site = "https://www.example.com/page";

/** Presses the link; true when the browser may follow it. */
function press(name: string): boolean {
  return fireEvent.click(screen.getByRole("link", { name }));
}

test("a plain link opens at once, unless the user wants to be asked about a site that isn't trusted yet", async () => {
  await renderSignedIn(<SafeLink href={site}>Page</SafeLink>);
  expect(press("Page")).toBe(true);
  updatePreferences({ askBeforeLinks: true, trustedSites: Array.from({ length: 200 }, (_, at) => `s${at}`) });
  expect(press("Page")).toBe(false);
  expect(screen.getByText("This is where the link goes. It opens in your browser.")).toBeTruthy();
  expect(press("Always trust www.example.com")).toBe(true);
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(getPreferences().trustedSites).toHaveLength(200);
  expect(getPreferences().trustedSites.at(-1)).toBe("www.example.com");
  expect(press("Page")).toBe(true);
});

test("words that hide the address are asked about every time", async () => {
  updatePreferences({ trustedSites: ["www.example.com"] });
  await renderSignedIn(
    <SafeLink href={site} masked>
      My bank
    </SafeLink>,
  );
  expect(press("My bank")).toBe(false);
  expect(screen.getByRole("alert").textContent).toBe(
    "The link's text doesn't show where it goes. It goes to example.com.",
  );
  expect(screen.queryByText(/Always trust/)).toBeNull();
  expect(press("Open anyway")).toBe(true);
});

test("an address that the app doesn't open can be copied", async () => {
  const writeText = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  await renderSignedIn(<SafeLink href="http://example.com">Page</SafeLink>);
  expect(
    fireEvent(
      screen.getByRole("link"),
      new MouseEvent("auxclick", { button: 1, bubbles: true, cancelable: true }),
    ),
  ).toBe(false);
  expect(screen.queryByText("Open anyway")).toBeNull();
  fireEvent.click(screen.getByText("Copy link"));
  await screen.findByText("Copied");
  expect(writeText).toHaveBeenCalledWith("http://example.com");
});

test("the app's own places open inside it", async () => {
  const joined = vi.fn();
  window.addEventListener("vantro:join-invite", joined, { once: true });
  await renderSignedIn(<SafeLink href="https://app.vantro.example/invite/windowsill-club">Club</SafeLink>);
  expect(press("Club")).toBe(false);
  expect(joined).toHaveBeenCalledOnce();
  expect(screen.queryByRole("dialog")).toBeNull();
});

test.each([
  "javascript:alert(1)",
  " javascript:alert(1)",
  "data:text/html,x",
  "file:///etc/passwd",
  "/settings",
])("%j is no link", async (href) => {
  await renderSignedIn(<SafeLink href={href}>Page</SafeLink>);
  expect(screen.getByText("Page")).toBeTruthy();
  expect(screen.queryByRole("link")).toBeNull();
});
