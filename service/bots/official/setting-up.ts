/** Who sets up the service's own bots, and how far they get with it: a bot comes into no channel that they can't open to it. */
import { signedInUser } from "../../accounts/sessions";
import { addToChannel } from "../../communities/channel-people";
import { announceConversation } from "../../conversations/announce";
import { letIn } from "../../conversations/membership";
import { ApiFailure, unlessRefused } from "../../failure";
import type { Call } from "../../http";
import { type Access, membershipOf, visibleConversation } from "../../rights/access";
import { demand, type Standing, Standings, standingIn } from "../../rights/standing";
import { placeTables } from "../../rights/tables";
import type { Service } from "../../service";
import { textChannel } from "./channels";

export function mayEdit(service: Service, call: Call): Standing {
  const { user } = signedInUser(service, call);
  const standing = standingIn(service, call.param("org"), user.id);
  demand(standing.rights, "workspace.edit", "Only people who can edit this community change its bots.");
  return standing;
}

/** A text channel that this person sees, for a bot to post in. */
export function pickedChannel(
  service: Service,
  { org, userId }: Standing,
  channelId: string,
): Omit<Access, "member"> {
  const access = unlessRefused(() => visibleConversation(service, channelId, userId));
  if (access && textChannel(service, org.id, channelId)?.archived === false) return access;
  const message =
    "One of the channels can't be used: pick a text channel of this community that you can see.";
  throw new ApiFailure(400, "official_bot_channel_invalid", message);
}

export function enterChannel(service: Service, standing: Standing, botId: string, channelId: string): void {
  const access = pickedChannel(service, standing, channelId);
  const { conversation } = access;
  const member = membershipOf(service, channelId, botId);
  if (member) {
    // It is meant to be there, also once the channel isn't for everybody any more.
    if (!member.wayIn) placeTables(service).members.update(member.id, { wayIn: "joined" });
    return;
  }
  if (!new Standings(service, botId).sees(conversation, undefined)) {
    addToChannel(service, access, standing.userId, botId);
    return;
  }
  letIn(service, conversation, botId, { wayIn: "joined" });
  announceConversation(service, channelId);
}
