/** The dialogs that any screen may open over the app. One is open at a time; the shell draws it. */
import { createContext, useContext } from "react";

/** How a visit to the other service, to take a community over from there, has ended. */
export type DiscordReturn =
  { kind: "connected"; code: string; state: string; guildId: string | null } | { kind: "cancelled" };

export type ShellDialog =
  | { kind: "search" }
  | { kind: "shortcuts" }
  | { kind: "new" }
  | { kind: "newGroup" }
  | { kind: "channels" }
  | { kind: "identity"; userId: string }
  | { kind: "createWorkspace"; discord?: DiscordReturn }
  | { kind: "connections" }
  | { kind: "requests" }
  | { kind: "communityNotifications"; orgId: string; name: string }
  /** Without a community it is the one that is selected. */
  | { kind: "addMembers"; orgId?: string }
  | { kind: "template"; code: string }
  | { kind: "joinWorkspace"; code?: string };

export interface ShellDialogs {
  open(dialog: ShellDialog): void;
}

const ShellDialogsContext = createContext<ShellDialogs>({ open: () => {} });

export const ShellDialogsProvider = ShellDialogsContext.Provider;

export function useShellDialogs(): ShellDialogs {
  return useContext(ShellDialogsContext);
}

/** Asks for the card of a person, from anywhere in the page. */
export interface ProfileRequest {
  userId: string;
  /** Shown until the person is known. */
  name?: string;
  orgId?: string | null;
  near?: { x: number; y: number };
}

export function openProfile(request: ProfileRequest): void {
  window.dispatchEvent(new CustomEvent("vantro:open-profile", { detail: request }));
}
