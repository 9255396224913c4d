/** What has happened in a community, as the end of a sentence that begins with who did it. */
import {
  Activity,
  Bot,
  Building2,
  Calendar,
  Folder,
  Hash,
  Lock,
  LockOpen,
  LogIn,
  LogOut,
  type LucideIcon,
  Phone,
  Pin,
  Shield,
  ShieldCheck,
  SmilePlus,
  Ticket,
  Users,
  Webhook,
} from "lucide-react";
import { entryOf } from "../../../contract/reading/entry-of";

/**
 * What activityAction hands out for one entry, with the pair from the table turned into named
 * fields.
 */
interface ActivityAction {
  /**
   * Begins with a verb in the past and has neither a subject nor a full stop, so that a name can
   * go before it: "created a channel".
   */
  text: string;
  /**
   * The component itself and not a rendered icon, so size and class are left to whoever shows it.
   * The capital letter lets it be used directly as a JSX tag.
   */
  Icon: LucideIcon;
}

/**
 * These names tie an icon to a subject, so that changing one here changes it for the whole group.
 * This one also stands for branches and departments.
 */
const COMMUNITY = Building2;
/**
 * Shared by teams and by members who are added or given another role. Leaving and being removed
 * have the icon for logging out instead.
 */
const PEOPLE = Users;
const CHANNEL = Hash;
const CATEGORY = Folder;
const ROLE = ShieldCheck;
/**
 * For making and revoking an invitation. Accepting one is told as joining the community, with the
 * icon for logging in.
 */
const INVITATION = Ticket;

/**
 * Each key is the complete name of an action, and its parts have no meaning of their own here:
 * "channel.webhook.create" needs its own entry and doesn't fall back to "channel.create". The keys
 * are typed as plain strings, so the compiler won't report an action that has no entry. Two
 * actions may share a text, as "org.safety" and "org.security" do, and then read the same in the
 * list.
 */
const ACTIVITY_ACTIONS: Readonly<Record<string, [string, LucideIcon]>> = {
  "org.create": ["created the community", COMMUNITY],
  "org.update": ["updated the community", COMMUNITY],
  "org.photo": ["changed the community photo", COMMUNITY],
  "org.banner": ["changed the community banner", COMMUNITY],
  "org.discovery": ["changed how the community is found", COMMUNITY],
  "org.lobby": ["changed the lobby", COMMUNITY],
  "org.template": ["changed the community's template", COMMUNITY],
  "org.bot": ["changed the community's bots", Bot],
  "org.application": ["changed the questions for newcomers", COMMUNITY],
  "org.safety": ["changed the safety settings", Shield],
  "org.security": ["changed the safety settings", Shield],
  "org.limits": ["changed the community's limits", COMMUNITY],
  "org.lock": ["locked the community", Lock],
  "org.unlock": ["unlocked the community", LockOpen],
  "org.pin.create": ["made a pin", Pin],
  "org.pin.delete": ["deleted a pin", Pin],
  "branch.create": ["created a branch", COMMUNITY],
  "branch.update": ["updated a branch", COMMUNITY],
  "branch.archive": ["archived a branch", COMMUNITY],
  "branch.restore": ["restored a branch", COMMUNITY],
  "department.create": ["created a department", COMMUNITY],
  "department.update": ["updated a department", COMMUNITY],
  "department.delete": ["removed a department", COMMUNITY],
  "team.create": ["created a team", PEOPLE],
  "team.update": ["updated a team", PEOPLE],
  "team.archive": ["archived a team", PEOPLE],
  "team.restore": ["restored a team", PEOPLE],
  "member.add": ["added someone to the community", PEOPLE],
  "member.role": ["changed someone's role", PEOPLE],
  "role.create": ["created a role", ROLE],
  "role.update": ["updated a role", ROLE],
  "role.archive": ["archived a role", ROLE],
  "role.restore": ["restored a role", ROLE],
  "role.delete": ["deleted a role", ROLE],
  "role.order": ["changed the order of the roles", ROLE],
  "role.assign": ["gave someone a role", ROLE],
  "role.unassign": ["took a role from someone", ROLE],
  "role.reactions": ["changed the roles for reactions", ROLE],
  "category.create": ["created a category", CATEGORY],
  "category.update": ["renamed a category", CATEGORY],
  "category.delete": ["deleted a category", CATEGORY],
  "category.access": ["changed who can use a category", CATEGORY],
  "channel.create": ["created a channel", CHANNEL],
  "channel.update": ["updated a channel", CHANNEL],
  "channel.archive": ["archived a channel", CHANNEL],
  "channel.restore": ["restored a channel", CHANNEL],
  "channel.delete": ["deleted a channel", CHANNEL],
  "channel.order": ["changed the order of the channels", CHANNEL],
  "channel.access": ["changed who can use a channel", CHANNEL],
  "channel.webhook.create": ["made a webhook", Webhook],
  "channel.webhook.update": ["changed a webhook", Webhook],
  "channel.webhook.delete": ["deleted a webhook", Webhook],
  "expression.create": ["added an emoji or a sticker", SmilePlus],
  "expression.rename": ["renamed an emoji or a sticker", SmilePlus],
  "expression.delete": ["deleted an emoji or a sticker", SmilePlus],
  "channel.member.add": ["added someone to a channel", CHANNEL],
  "channel.member.remove": ["removed someone from a channel", CHANNEL],
  "meeting.create": ["planned an event", Calendar],
  "meeting.update": ["changed an event", Calendar],
  "meeting.cancel": ["cancelled an event", Calendar],
  "call.start": ["started a call", Phone],
  "invite.create": ["created an invitation", INVITATION],
  "invite.revoke": ["revoked an invitation", INVITATION],
  "invite.accept": ["joined the community", LogIn],
  "member.leave": ["left the community", LogOut],
  "member.remove": ["removed someone from the community", LogOut],
};

/**
 * Turns an action's name into its text and icon. "call.start" gives "started a call" with the
 * phone, while a name without an entry, such as "call.unknown", gives "made a change" with the
 * general icon.
 */
export function activityAction(action: string): ActivityAction {
  const known = entryOf(ACTIVITY_ACTIONS, action);
  // The fallback replaces the pair as a whole, so a text never appears with another entry's icon.
  // It also means that an action added elsewhere can be shown before it has a text here, only less
  // precisely.
  const [text, Icon] = known ?? ["made a change", Activity];
  return { text, Icon };
}
