import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { navigateTo } from "../../navigation/routes";
import { useAction } from "../data/action";
import { TextField } from "../forms/forms";
import { FormDialog } from "./form-dialog";

function Letter() {
  const [isOpen, setOpen] = useState(true);
  const [text, setText] = useState("");
  const action = useAction();
  const send = async () => {
    await Promise.resolve();
    setOpen(false);
    navigateTo({ section: "friends" });
  };
  if (!isOpen) return null;
  return (
    <FormDialog
      title="Letter"
      submit={{ label: "Send", busyLabel: "Sending…" }}
      action={action}
      isWritten={text !== ""}
      onSubmit={() => void action.run(send)}
      onClose={() => setOpen(false)}
    >
      <TextField label="Text" value={text} onValue={setText} data-autofocus />
    </FormDialog>
  );
}

test("what was written isn't lost by a key, and goes where it is sent without a question", async () => {
  await renderSignedIn(<Letter />);
  await userEvent.keyboard("Dear Ada{Escape}");
  await userEvent.click(screen.getByRole("button", { name: "Keep editing" }));
  expect(screen.getByRole<HTMLInputElement>("textbox").value).toBe("Dear Ada");
  await userEvent.click(screen.getByRole("button", { name: "Send" }));
  await waitFor(() => expect(location.pathname).toBe("/friends"));
  expect(screen.queryByRole("dialog")).toBeNull();
});
