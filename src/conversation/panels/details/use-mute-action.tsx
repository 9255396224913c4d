/*
 * Builds the mute button's entry for the details actions. The level in force is worked out from
 * the workspace's preferences, and decides label, icon and pressed state alike. A click turns the
 * same preferences into a list of changes and sends them through the engine; nothing is set
 * locally, so the button changes when the state does.
 */
import { Bell, BellOff } from "lucide-react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { effectiveNotifyLevel } from "../../../../contract/conversations/notify-rules";
import { workspaceIdFor } from "../../../application/preferences/arrangement";
import { notificationToggleOps } from "../../../application/preferences/workspace-prefs-changes";
import { arrange } from "../../../application/preferences/workspace-prefs-sync";
import { errorMessageOr } from "../../../application/readable-error";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import type { DetailsAction } from "./details-head";

/** Silences the conversation, or lets it be heard again. */
export function useMuteAction(conversation: Conversation): DetailsAction {
  const engine = useEngine();
  const { id, categoryId } = conversation;
  const prefs = useAppState(({ nav }) => nav[workspaceIdFor(conversation)]);
  const isMuted = effectiveNotifyLevel(prefs, id, categoryId) === "none";
  const toggle = async () => {
    try {
      // One after the other, each waiting for the last. If one fails the rest aren't sent, and
      // those before it aren't taken back here.
      for (const op of notificationToggleOps(prefs, id, categoryId)) await arrange(engine, id, op);
    } catch (error) {
      engine.notice("error", errorMessageOr(error, "Couldn't change notifications"));
    }
  };
  return {
    label: isMuted ? "Unmute" : "Mute",
    icon: isMuted ? <Bell size={18} aria-hidden /> : <BellOff size={18} aria-hidden />,
    active: isMuted,
    // The promise can be dropped because toggle turns failures into a notice.
    onClick: () => void toggle(),
  };
}
