import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { ModalDialog } from "./dialogs/dialog";

function Blocked() {
  const [names, setNames] = useState(["Ada", "Ben", "Cleo"]);
  return (
    <ModalDialog title="Blocked people" onClose={() => {}}>
      {names.map((name) => (
        <button key={name} type="button" onClick={() => setNames(names.filter((other) => other !== name))}>
          Unblock {name}
        </button>
      ))}
    </ModalDialog>
  );
}

test("when what had the focus goes away, Tab goes on from there and not from the start", async () => {
  vi.spyOn(Element.prototype, "getClientRects").mockReturnValue([{}] as unknown as DOMRectList);
  render(<Blocked />);
  const user = userEvent.setup();
  const button = (name: string) => screen.getByRole("button", { name });
  button("Unblock Ben").focus();
  await user.keyboard("{Enter}");
  expect(document.activeElement).toBe(document.body);
  await user.tab();
  expect(document.activeElement).toBe(button("Unblock Cleo"));
  await user.keyboard("{Enter}");
  await user.tab({ shift: true });
  expect(document.activeElement).toBe(button("Unblock Ada"));
});
