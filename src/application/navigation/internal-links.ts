/** Takes links to the app's own places there, in place of the browser. */
import type { Engine } from "../engine/engine";
import { goToMessage } from "./jump-to-message";
import { ownLinkPath, parseInviteCode, parseMessageLink, templateCodeOfLink } from "./links";

function ask(name: "join-invite" | "open-template", code: string): true {
  window.dispatchEvent(new CustomEvent(`vantro:${name}`, { detail: code }));
  return true;
}

/** False for a link that leads elsewhere, which the caller then opens as any other. */
export function openInternalLink(engine: Engine, link: string): boolean {
  const message = parseMessageLink(link);
  if (message) {
    const { conversationId, messageId } = message;
    if (conversationId in engine.state.get().conversations) {
      void goToMessage(engine, conversationId, messageId);
    } else {
      engine.notice("info", "You can't open this message: you're not in that conversation.");
    }
    return true;
  }
  const template = templateCodeOfLink(link);
  if (template) return ask("open-template", template);
  const isInvite =
    ownLinkPath(link)?.startsWith("/invite/") || /^(?:vantro|tovak):\/\/invite\//i.test(link.trim());
  const invite = isInvite ? parseInviteCode(link) : null;
  return invite ? ask("join-invite", invite) : false;
}
