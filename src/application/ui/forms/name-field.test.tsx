import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { type ReactNode, useState } from "react";
import { expect, test, vi } from "vitest";
import { CardForm } from "../../../settings/account/card-form";
import { renderSignedIn } from "../../../testing/signed-in";
import { FormDialog } from "../dialogs/form-dialog";
import { Form } from "./forms";
import { NameField } from "./name-field";

const REST = { busy: false, error: null };
type Send = () => void;
type MakeForm = (field: ReactNode, send: Send) => ReactNode;

function Page({ form, send }: { form: MakeForm; send: Send }) {
  const [name, setName] = useState("");
  return form(<NameField label="Name" hint="What people see" value={name} onValue={setName} />, send);
}

test.each<[string, MakeForm]>([
  ["a screen", (field, send) => <Form onSubmit={send}>{field}</Form>],
  ["a card", (field, send) => <CardForm onSubmit={send}>{field}</CardForm>],
  [
    "a dialog",
    (field, send) => (
      <FormDialog
        title="New"
        submit={{ label: "Save", busyLabel: "" }}
        action={REST}
        onSubmit={send}
        onClose={send}
      >
        {field}
      </FormDialog>
    ),
  ],
])("%s doesn't send a name that the service would refuse", async (_, form) => {
  const send = vi.fn();
  await renderSignedIn(<Page form={form} send={send} />);
  const field = screen.getByLabelText("Name");
  await userEvent.type(field, "Ada\u202E{Enter}");
  expect(send).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(field);
  expect(screen.getByText(/invisible mark/).id).toBe(field.getAttribute("aria-describedby"));
  await userEvent.clear(field);
  expect(screen.getByText("What people see")).toBeTruthy();
  await userEvent.type(field, "Ada{Enter}");
  expect(send).toHaveBeenCalledOnce();
});
