/** Why an account wasn't deleted, in the words of the person who wants to go. */
import * as v from "valibot";
import { entryOf } from "../../../contract/reading/entry-of";
import { LeftoverError } from "../../application/account/errors";
import { ApiError } from "../../application/api/api";

const TEXTS = {
  confirm_mismatch: "Type your account's email address exactly. Nothing was deleted.",
  invalid_credentials: "That password isn't right. Nothing was deleted.",
  sign_in_again:
    "It's been a while since you showed that it's you. Open this form again and sign in with your provider. Nothing was deleted.",
} as const;

const UNAVAILABLE = "This server can't delete accounts yet. Nothing was deleted.";
const OFFLINE = "Couldn't reach the server. Check your connection and try again.";
const OTHER = "Something went wrong, and your account may not have been deleted. Try again.";

const OwnedWorkspaces = v.object({ workspaces: v.array(v.unknown()) });
const Named = v.object({ name: v.string() });

export function deleteAccountErrorText(error: unknown): string {
  if (error instanceof LeftoverError) return error.message;
  if (!(error instanceof ApiError)) return OTHER;
  const { code, status, isUnreachable, details } = error;
  const text = entryOf(TEXTS, code);
  if (text) return text;
  if (code === "owns_workspaces") {
    const names = ownedWorkspaceNames(details).join(", ") || "a workspace";
    return `You're the only owner of ${names}. Make someone else an owner, or delete it, first. Nothing was deleted.`;
  }
  if (status === 404) return UNAVAILABLE;
  return isUnreachable ? OFFLINE : OTHER;
}

function ownedWorkspaceNames(details: unknown): string[] {
  const { success, output } = v.safeParse(OwnedWorkspaces, details);
  return success
    ? output.workspaces.flatMap((workspace) => (v.is(Named, workspace) ? [workspace.name] : []))
    : [];
}
