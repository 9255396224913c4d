/*
 * Plays both sides of a fresh start: one asks with the token of a password reset, the other
 * answers through the rendered question. The question must exist before the render, since the
 * component asks the service as soon as it mounts.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { askToBeginAfresh, resetPassword } from "../../../../service/testing/fresh-start";
import { ApiClient } from "../../api/api";
import { newDeviceHere } from "../testing/new-device";
import { servePage } from "../testing/served-page";
import { FreshStartQuestion } from "./fresh-start-question";

const page = servePage();
afterEach(cleanup);

test("a device that is signed out can refuse, and hears what to do then", async () => {
  const { person, device } = await newDeviceHere(page.service, "Greta");
  const token = await resetPassword(page.service, person);
  await askToBeginAfresh(page.service, person, token);
  render(<FreshStartQuestion engine={{ api: new ApiClient(""), device }} />);
  await userEvent.click(await screen.findByRole("button", { name: "Refuse" }));
  await screen.findByText(/change its password/);
  // Asking again with the same token now yields the outcome, with the name of the device that
  // refused.
  const answer = await askToBeginAfresh(page.service, person, token);
  expect(answer).toMatchObject({ state: "refused", by: "Laptop" });
  await userEvent.click(screen.getByRole("button", { name: "Close" }));
  expect(screen.queryByRole("alert")).toBeNull();
});
