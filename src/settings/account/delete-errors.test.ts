import { expect, it } from "vitest";
import { ApiError } from "../../application/api/api";
import { deleteAccountErrorText } from "./delete-errors";

const owns = (details: unknown) => new ApiError(409, "owns_workspaces", "No.", { details });

it.each([
  [owns({ workspaces: [{ name: "Fern" }, { name: "Moss" }] }), /only owner of Fern, Moss\./],
  [owns({ workspaces: "?" }), /only owner of a workspace\./],
  [new ApiError(404, "not_found", "No."), /can't delete accounts yet/],
  // It may have been deleted all the same.
  [new ApiError(500, "server", "No."), /may not have been deleted/],
  [new TypeError("x is undefined"), /may not have been deleted/],
])("says of %s what became of the account", (error, text) => {
  expect(deleteAccountErrorText(error)).toMatch(text);
});
