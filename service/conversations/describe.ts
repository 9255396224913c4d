/** What each person sees of a conversation. */
import { moderates, nextPostAt, skipsSlowMode } from "../communities/posting-rules";
import type { ChannelSettings } from "../communities/records";
import type { Rights } from "../communities/rights";
import { Standings } from "../communities/standing";
import { communityTables } from "../communities/tables";
import { describePerson } from "../people";
import type { Service } from "../service";
import { membershipOf } from "./access";
import { otherInDirect } from "./direct";
import type { ConversationRecord, MemberRecord, RequestRecord } from "./records";
import { conversationTables } from "./tables";

/** Larger conversations leave their people out; whoever needs them asks for the whole list. */
const MOST_SHOWN = 20;

/** How many messages may be sent before somebody accepts. */
export const REQUEST_LIMIT = 3;

/** Looks everything up once that many conversations have in common. */
export class ConversationView {
  private readonly tables;
  private readonly categories;
  private readonly people = new Map<string, ReturnType<typeof describeMember>>();

  constructor(
    private readonly service: Service,
    private readonly userId: string,
    private readonly standings = new Standings(service, userId),
  ) {
    this.tables = conversationTables(service);
    this.categories = communityTables(service).categories;
  }

  /** A member may have lost the right to see a channel by the end of their time as a guest. */
  shows(conversation: ConversationRecord, member: MemberRecord | undefined): boolean {
    return conversation.type !== "CHANNEL" || this.standings.sees(conversation, member !== undefined);
  }

  describe(conversation: ConversationRecord, member: MemberRecord | undefined) {
    const { id, type, orgId, name, topic, archived, photoRev, createdAt, updatedAt, channel } = conversation;
    const place = { conversationId: id };
    const few = type === "DM" ? this.pair(id) : this.tables.membersOf.list(place, { limit: MOST_SHOWN + 1 });
    const isShort = few.length <= MOST_SHOWN;
    return {
      id,
      type,
      orgId,
      name,
      topic,
      archived,
      photoRev,
      createdAt,
      updatedAt,
      memberCount: isShort ? few.length : this.tables.membersOf.count(place),
      members: isShort ? few.flatMap((other) => this.person(conversation, other) ?? []) : undefined,
      joined: member !== undefined,
      myRole: member?.role,
      ...(channel
        ? this.describeChannel(conversation, channel, member)
        : this.describeTalk(conversation, member)),
    };
  }

  person({ request }: ConversationRecord, member: Pick<MemberRecord, "userId" | "role">) {
    const known = this.people.get(member.userId) ?? describeMember(this.service, member, this.userId);
    this.people.set(member.userId, known);
    // Whoever asks to write to somebody learns nothing of them until they accept.
    const isAsking = request?.from === this.userId && member.userId !== this.userId;
    const hidden = isAsking && { online: false, presence: "offline" };
    return known && { ...known, ...hidden, role: member.role };
  }

  /** Whom a direct conversation joins stands in its id. */
  private pair(conversationId: string): Pick<MemberRecord, "userId" | "role">[] {
    return [this.userId, otherInDirect(conversationId, this.userId) ?? ""].map((userId) => {
      return { userId, role: "MEMBER" };
    });
  }

  private describeTalk({ type, request }: ConversationRecord, member: MemberRecord | undefined) {
    const isGroup = type === "GROUP";
    const canPost = member !== undefined && mayWrite(request, member.userId);
    return {
      canPost,
      canManage: isGroup && member?.role === "ADMIN",
      canMentionAll: isGroup,
      request: request && describeRequest(request, this.userId),
    };
  }

  private describeChannel(
    conversation: ConversationRecord,
    channel: ChannelSettings,
    member: MemberRecord | undefined,
  ) {
    const rights = this.standings.at(conversation);
    const category = channel.categoryId === null ? undefined : this.categories.get(channel.categoryId);
    const canPost = member !== undefined && !conversation.archived && mayPostIn(channel, rights);
    const { kind, voice, format, position, forumTags, guidelines, slowmodeSec } = channel;
    const { textOnly, noGifs, readOnly, posterRoleIds, stage, speakerIds } = channel;
    return {
      scope: "ORG",
      kind,
      voice,
      format,
      position,
      forumTags,
      guidelines,
      categoryId: channel.categoryId,
      categoryName: category?.name,
      categoryPosition: category?.position,
      canPost,
      canAttach: canPost && rights.has("messages.attach"),
      canManage: rights.has("channels.manage"),
      canManageAccess: rights.has("channels.visibility"),
      canMentionAll: rights.has("messages.mention_all"),
      canConnect: rights.has("voice.connect"),
      canSpeak: rights.has("voice.speak") && (!stage || speaksOnStage(channel, rights, this.userId)),
      slowmodeSec,
      slowmodeExempt: skipsSlowMode(rights),
      nextPostAt: member && this.nextPostAt(member, channel, rights),
      options: { textOnly, noGifs, readOnly, posterRoleIds, stage, speakerIds },
    };
  }

  private nextPostAt(member: MemberRecord, channel: ChannelSettings, rights: Rights): number | null {
    if (channel.slowmodeSec === 0) return null;
    return nextPostAt(channel, rights, lastPostAt(this.service, member), this.service.now());
  }
}

/** What may be written at all; a channel's further rules look at each message. */
export function mayPostIn({ kind }: ChannelSettings, rights: Rights): boolean {
  if (kind === "ANNOUNCEMENT") return rights.has("messages.announce") || moderates(rights);
  return rights.has("messages.post");
}

function speaksOnStage({ speakerIds }: ChannelSettings, rights: Rights, userId: string): boolean {
  return speakerIds.includes(userId) || rights.has("voice.mute_members");
}

export function lastPostAt(service: Service, { conversationId, userId }: MemberRecord): number | null {
  const own = { conversationId, onlyFor: null, senderUserId: userId };
  const [last] = conversationTables(service).historyOfSender.list(own, { limit: 1, descending: true });
  return last?.serverTs ?? null;
}

/** Until a request is accepted, one side has a few messages and the other none. */
export function mayWrite(request: RequestRecord | null, userId: string): boolean {
  return request === null || (request.from === userId && request.sent < REQUEST_LIMIT);
}

/** The sender isn't told of a refusal. */
function describeRequest({ from, sent }: RequestRecord, userId: string) {
  return { state: "pending", incoming: from !== userId, sent, limit: REQUEST_LIMIT };
}

export function describeMember(service: Service, { userId }: Pick<MemberRecord, "userId">, viewerId: string) {
  const user = service.users.get(userId);
  return user ? describePerson(service, user, viewerId) : null;
}

export function describeFor(service: Service, conversation: ConversationRecord, userId: string) {
  const member = membershipOf(service, conversation.id, userId);
  return new ConversationView(service, userId).describe(conversation, member);
}
