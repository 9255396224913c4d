import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import CallOverlay from "../../calls/ui/call-overlay";
import { makeCallState } from "../../calls/ui/testing/call";
import { renderSignedIn } from "../../testing/signed-in";
import { SettingsFrame } from "./settings-frame";

test("Escape leaves the settings alone that lie behind a call", async () => {
  const close = vi.fn();
  await renderSignedIn(
    <>
      <SettingsFrame isPage={false} label="Settings" onClose={close}>
        Some
      </SettingsFrame>
      <CallOverlay />
    </>,
    { state: { call: makeCallState({ minimized: true }) } },
  );
  const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
  const pressEscape = () => fireEvent.keyDown(document.activeElement ?? document.body, { key: "Escape" });
  press("Show the call");
  pressEscape();
  expect(close).not.toHaveBeenCalled();
  press("Minimise the call");
  pressEscape();
  expect(close).toHaveBeenCalledOnce();
});

test("Escape that only gives up a half-written word leaves the settings open", async () => {
  const close = vi.fn();
  await renderSignedIn(
    <SettingsFrame isPage={false} label="Settings" onClose={close}>
      <input aria-label="Your name" />
    </SettingsFrame>,
  );
  const name = screen.getByRole("textbox");
  fireEvent.keyDown(name, { key: "Escape", isComposing: true });
  expect(close).not.toHaveBeenCalled();
  fireEvent.keyDown(name, { key: "Escape" });
  expect(close).toHaveBeenCalledOnce();
});
