/** Turns what led into the app, and what other parts of the page ask for, into dialogs. */
import { useEffect, useEffectEvent } from "react";
import { isJsonObject } from "../../contract/reading/record";
import type { Engine } from "../application/engine/engine";
import { openInternalLink } from "../application/navigation/internal-links";
import {
  askAgain,
  takePendingInvite,
  takePendingMessage,
  takePendingTemplate,
} from "../application/navigation/pending-links";
import type { DiscordReturn, ProfileRequest, ShellDialog } from "../application/navigation/shell-dialogs";
import { useAppState, useEngine } from "../application/state/engine-context";

const DISCORD_RETURN_KEY = "vantro.discordReturn";
const GRANT = /^[A-Za-z0-9._~-]{1,200}$/;
const GUILD = /^\d{5,25}$/;

function readDiscordReturn(text: string | null): DiscordReturn | null {
  let value: unknown;
  try {
    value = JSON.parse(text ?? "");
  } catch {
    return null;
  }
  if (!isJsonObject(value)) return null;
  const { kind, code, state, guildId } = value;
  if (kind === "cancelled") return { kind };
  if (kind !== "connected" || typeof code !== "string" || typeof state !== "string") return null;
  if (!GRANT.test(code) || !GRANT.test(state)) return null;
  return { kind, code, state, guildId: typeof guildId === "string" && GUILD.test(guildId) ? guildId : null };
}

function takeDiscordReturn(): DiscordReturn | null {
  try {
    const stored = sessionStorage.getItem(DISCORD_RETURN_KEY);
    sessionStorage.removeItem(DISCORD_RETURN_KEY);
    return readDiscordReturn(stored);
  } catch {
    return null;
  }
}

/** An invitation waits for nobody; what else is pending stays for the next time. */
function takePendingDialog(engine: Engine): ShellDialog | null {
  const invite = takePendingInvite();
  if (invite) return { kind: "joinWorkspace", code: invite };
  const template = takePendingTemplate();
  if (template) return { kind: "template", code: template };
  const message = takePendingMessage();
  if (message) openInternalLink(engine, window.location.origin + message);
  const discord = takeDiscordReturn();
  return discord && { kind: "createWorkspace", discord };
}

const textOf = (event: Event) => String((event as CustomEvent<unknown>).detail ?? "");

export function usePendingDialogs(
  open: (dialog: ShellDialog) => void,
  openProfile: (request: ProfileRequest) => void,
): void {
  const engine = useEngine();
  const synced = useAppState((state) => state.synced);
  const openPending = useEffectEvent(() => {
    const dialog = takePendingDialog(engine);
    if (dialog) open(dialog);
  });
  const openAsked = useEffectEvent((dialog: ShellDialog) => open(dialog));
  const showProfile = useEffectEvent((request: ProfileRequest) => openProfile(request));

  useEffect(() => askAgain, []);
  useEffect(() => {
    if (!synced) return;
    openPending();
    const again = () => openPending();
    window.addEventListener("vantro:desktop-pending-link", again);
    return () => window.removeEventListener("vantro:desktop-pending-link", again);
  }, [synced]);

  useEffect(() => {
    const listening = new AbortController();
    const on = (name: string, answer: (event: Event) => void) =>
      window.addEventListener(`vantro:${name}`, answer, { signal: listening.signal });
    on("invite-to-community", (event) =>
      openAsked({ kind: "addMembers", orgId: textOf(event) || undefined }),
    );
    on("join-invite", (event) => openAsked({ kind: "joinWorkspace", code: textOf(event) }));
    on("open-template", (event) => openAsked({ kind: "template", code: textOf(event) }));
    on("open-profile", (event) => {
      const { detail } = event as CustomEvent<Partial<ProfileRequest> | null>;
      if (detail?.userId) showProfile({ ...detail, userId: detail.userId });
    });
    return () => listening.abort();
  }, []);
}
