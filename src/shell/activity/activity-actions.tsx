/** What has happened in a community, as the end of a sentence that begins with who did it. */
import {
  Activity,
  Building2,
  Hash,
  LogIn,
  LogOut,
  type LucideIcon,
  Phone,
  Ticket,
  Users,
} from "lucide-react";

interface ActivityAction {
  text: string;
  Icon: LucideIcon;
}

const COMMUNITY = Building2;
const PEOPLE = Users;
const CHANNEL = Hash;
const INVITATION = Ticket;

const ACTIVITY_ACTIONS: Readonly<Record<string, [string, LucideIcon]>> = {
  "org.create": ["created the community", COMMUNITY],
  "org.update": ["updated the community", COMMUNITY],
  "org.photo": ["changed the community photo", COMMUNITY],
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
  "member.role": ["changed someone's role", PEOPLE],
  "channel.create": ["created a channel", CHANNEL],
  "channel.update": ["updated a channel", CHANNEL],
  "channel.archive": ["archived a channel", CHANNEL],
  "channel.restore": ["restored a channel", CHANNEL],
  "channel.access": ["changed who can use a channel", CHANNEL],
  "channel.member.add": ["added someone to a channel", CHANNEL],
  "call.start": ["started a call", Phone],
  "invite.create": ["created an invitation", INVITATION],
  "invite.revoke": ["revoked an invitation", INVITATION],
  "invite.accept": ["joined the community", LogIn],
  "member.leave": ["left the community", LogOut],
  "member.remove": ["removed someone from the community", LogOut],
};

export function activityAction(action: string): ActivityAction {
  const known = Object.hasOwn(ACTIVITY_ACTIONS, action) ? ACTIVITY_ACTIONS[action] : undefined;
  const [text, Icon] = known ?? ["made a change", Activity];
  return { text, Icon };
}
