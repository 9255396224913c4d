/** What is protected in a conversation, and what isn't. */
import {
  AppWindow,
  Eye,
  FileText,
  Globe,
  KeyRound,
  type LucideIcon,
  MessageSquareText,
  ShieldCheck,
} from "lucide-react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { shallowEqual, useAppState } from "../../../application/state/engine-context";

interface SecurityNote {
  tone: "warn" | "plain" | "ok";
  icon: LucideIcon;
  title: string;
  body: string;
}

export const SECURITY_NOTES = {
  keys_changed: {
    tone: "warn",
    icon: KeyRound,
    title: "A device key changed",
    body: "Someone in this conversation signed in on a new device.",
  },
  messages: {
    tone: "plain",
    icon: MessageSquareText,
    title: "Messages are stored on Vantro's servers",
    body: "Messages, reactions, polls and edits are kept on Vantro's servers so every device you sign in to shows them. They travel over encrypted connections. They aren't end-to-end encrypted.",
  },
  files: {
    tone: "plain",
    icon: FileText,
    title: "Files are stored on Vantro's servers",
    body: "Photos, videos, voice messages and files are kept in Vantro's storage and sent to members over encrypted connections.",
  },
  calls_e2ee: {
    tone: "ok",
    icon: ShieldCheck,
    title: "Check call encryption",
    body: "The call’s security badge shows whether audio, video and screen sharing are verified end-to-end encrypted. Vantro does not record calls.",
  },
  other_servers: {
    tone: "plain",
    icon: Globe,
    title: "Members on another server",
    body: "Their server receives the messages too, to deliver them.",
  },
  app_updates: {
    tone: "plain",
    icon: AppWindow,
    title: "App updates",
    body: "What connected apps post in this channel goes through Vantro's server and is labelled as an app update.",
  },
  metadata: {
    tone: "plain",
    icon: Eye,
    title: "Who can read them",
    body: "Conversation members can read them. Vantro’s servers store message and file contents. Sending a report shares the selected context with moderators.",
  },
} as const satisfies Record<string, SecurityNote>;

type SecurityNoteKey = keyof typeof SECURITY_NOTES;

export interface SecurityFacts {
  type: Conversation["type"];
  /** Members whose security key has changed. */
  changedMembers: number;
  /** Members of another server. */
  otherServers: number;
}

export function securityNoteKeys({ type, changedMembers, otherServers }: SecurityFacts): SecurityNoteKey[] {
  const applies: Partial<Record<SecurityNoteKey, boolean>> = {
    keys_changed: changedMembers > 0,
    other_servers: otherServers > 0,
    app_updates: type === "CHANNEL",
  };
  const keys = Object.keys(SECURITY_NOTES) as SecurityNoteKey[];
  return keys.filter((key) => applies[key] ?? true);
}

export function useSecurityFacts({ type, members = [] }: Conversation): SecurityFacts {
  return useAppState(
    ({ identityAlerts }) => ({
      type,
      changedMembers: identityAlerts.filter(({ userId }) => members.some(({ id }) => id === userId)).length,
      otherServers: members.filter(({ username }) => username.includes(":")).length,
    }),
    shallowEqual,
  );
}
