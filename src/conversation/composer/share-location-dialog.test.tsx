import { fireEvent, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { renderSignedIn } from "../../testing/signed-in";
import ShareLocationDialog from "./share-location-dialog";

type Answer = (found: PositionCallback, failed: PositionErrorCallback) => void;

/** What the platform answers each time it is asked where this device is. */
function answerPosition(...answers: Answer[]): void {
  const getCurrentPosition: Answer = (found, failed) => answers.shift()?.(found, failed);
  Object.defineProperty(navigator, "geolocation", { value: { getCurrentPosition }, configurable: true });
}

const refused: Answer = (_, failed) => failed({ code: 1 } as GeolocationPositionError);
const at =
  (accuracy: number): Answer =>
  (found) =>
    found({ coords: { latitude: 52.1, longitude: 4.5, accuracy } } as GeolocationPosition);

it("asks again after a refusal, and sends the place with its name", async () => {
  answerPosition(refused, at(12.7));
  const onSend = vi.fn();
  await renderSignedIn(<ShareLocationDialog onSend={onSend} onClose={() => {}} />);
  expect((await screen.findByRole("alert")).textContent).toContain("isn't allowed to use your location");
  const send = screen.getByRole<HTMLButtonElement>("button", { name: "Send location" });
  expect(send.disabled).toBe(true);

  fireEvent.click(screen.getByRole("button", { name: "Try again" }));
  expect(await screen.findByText("52.10000, 4.50000 · within 12 m")).toBeTruthy();
  fireEvent.change(screen.getByLabelText("Place name (optional)"), { target: { value: " Office " } });
  fireEvent.click(send);
  expect(onSend).toHaveBeenCalledWith({ lat: 52.1, lon: 4.5, accuracyM: 12.7, label: "Office" });
});

it("doesn't tell where somebody is who pressed Enter once more than they needed to open it", async () => {
  answerPosition(at(5));
  const onSend = vi.fn();
  await renderSignedIn(<ShareLocationDialog onSend={onSend} onClose={() => {}} />);
  await screen.findByText("52.10000, 4.50000 · within 5 m");
  await userEvent.keyboard("{Enter}");
  expect(onSend).not.toHaveBeenCalled();
});

it("sends neither an accuracy that says nothing nor a blank name", async () => {
  answerPosition(at(150_000));
  const onSend = vi.fn();
  await renderSignedIn(<ShareLocationDialog onSend={onSend} onClose={() => {}} />);
  await screen.findByText("52.10000, 4.50000 · within 150000 m");
  fireEvent.change(screen.getByLabelText("Place name (optional)"), { target: { value: "  " } });
  fireEvent.click(screen.getByRole("button", { name: "Send location" }));
  expect(onSend).toHaveBeenCalledWith({ lat: 52.1, lon: 4.5 });
});
