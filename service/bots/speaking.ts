/** How bots take part in channels: by the rights that their roles give them, and calling nobody whom these don't cover. */
import type { MessagePayload } from "../../contract/messages/message-payload";
import { checkChange } from "../conversations/messages/changes";
import { checkPlace } from "../conversations/messages/may-post";
import { changeAs, postAs } from "../conversations/messages/program-posts";
import type { MessageRecord } from "../conversations/records";
import { type Access, memberAccess } from "../rights/access";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

type Said = Omit<MessagePayload, "type" | "mentionAll">;

interface Options {
  /** Roles that are called by the right of whoever has set it up so. */
  calls?: readonly string[];
  id?: string;
  /** Whose words these are, or who has asked for them. */
  saidFor?: string;
  /** What is kept together with the message, or not at all. */
  along?: (message: MessageRecord) => void;
}

/** Throws where the bot may not post. */
export function say(
  service: Service,
  botId: string,
  channelId: string,
  said: Said,
  { calls = [], ...options }: Options = {},
): MessageRecord {
  const access = memberAccess(service, channelId, botId);
  const calling = (isCalled: (roleId: string) => boolean) => {
    return { ...said, type: "text", roleMentions: said.roleMentions?.filter(isCalled) };
  };
  const byItself = (roleId: string) => mayCall(service, access, roleId);
  checkPlace(service, access, calling(byItself));
  const payload = calling((roleId) => calls.includes(roleId) || byItself(roleId));
  return postAs(service, access.conversation, botId, { ...options, payload });
}

/** Everybody may call the roles that are open to it, and some may call them all. */
export function mayCall(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  roleId: string,
) {
  const role = orgTables(service).roles.get(roleId);
  if (!role || role.archived || role.orgId !== conversation.orgId) return false;
  return role.mentionable || standings.at(conversation).has("messages.mention_all");
}

/** Edits or deletes what the bot has said, or reacts to what anybody has. */
export function change(
  service: Service,
  botId: string,
  target: MessageRecord,
  payload: MessagePayload,
  { along }: Pick<Options, "along"> = {},
): void {
  const { conversation, standings } = memberAccess(service, target.conversationId, botId);
  checkChange(service, payload, target, botId, standings.at(conversation));
  changeAs(service, conversation, botId, target, { payload: { ...payload, target: target.id }, along });
}
