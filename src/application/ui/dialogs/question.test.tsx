import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { FormDialog } from "./form-dialog";
import { QuestionDialog } from "./question";

const cases: [{ danger?: boolean; first?: boolean }, boolean][] = [
  [{}, true],
  [{ danger: true }, false],
  [{ danger: true, first: true }, true],
];

test.each(cases)("Enter answers each kind of question alike: %o", async (kind, isDone) => {
  const [act, onClose] = [vi.fn(), vi.fn()];
  await renderSignedIn(
    <QuestionDialog title="Leave?" confirm="Leave" {...kind} onAgree={act} onClose={onClose} />,
  );
  await userEvent.keyboard("{Enter}");
  expect([act.mock.calls.length, onClose.mock.calls.length]).toEqual([isDone ? 1 : 0, 1]);
});

test.each(cases)("and so it does where the answer takes a while: %o", async (kind, isDone) => {
  const [act, onClose] = [vi.fn(), vi.fn()];
  const submit = { label: "Leave", busyLabel: "Leaving…", ...kind };
  await renderSignedIn(
    <FormDialog
      title="Leave?"
      submit={submit}
      action={{ busy: false, error: null }}
      onSubmit={act}
      onClose={onClose}
    >
      <p>You can come back.</p>
    </FormDialog>,
  );
  await userEvent.keyboard("{Enter}");
  expect([act.mock.calls.length, onClose.mock.calls.length]).toEqual(isDone ? [1, 0] : [0, 1]);
});
