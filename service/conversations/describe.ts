/** What each person sees of a conversation. */
import { hasOpened } from "../bot-records/tickets";
import { describeActiveCall } from "../calls/records";
import { revisionOf } from "../list-revisions";
import { summaryOf } from "../people/describe";
import { describeGone, isGone, isLeftAlone } from "../people/gone";
import { requestFor } from "../people/messaging-privacy";
import { type Sight, sightOf } from "../people/sight";
import { membershipOf } from "../rights/access";
import { channelVoiceRights, mayPostIn } from "../rights/channel-rules";
import { otherInDirect } from "../rights/direct";
import { isOpenToAll } from "../rights/open-channels";
import { nextPostAt, skipsSlowMode } from "../rights/posting-rules";
import type { ChannelSettings, ConversationRecord, MemberRecord, RequestRecord } from "../rights/records";
import type { Rights } from "../rights/rights";
import { timeoutOf } from "../rights/sanctions";
import { Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { isShownTo } from "./first-message";
import { conversationTables } from "./tables";

/** Larger conversations leave their people out; whoever needs them asks for the whole list. */
const MOST_SHOWN = 20;

/** How many messages may be sent before somebody accepts. */
const REQUEST_LIMIT = 3;

/** Looks everything up once that many conversations have in common. */
export class ConversationView {
  /**
   * All of this belongs to one viewer. What has been looked up about people is kept as long as the
   * view lives, so make a new view for each answer; an older one would go on showing people as
   * they were.
   */
  private readonly tables;
  private readonly categories;
  private readonly standings;
  /**
   * Kept by user id and without the role, because the same person may have different roles in
   * different conversations.
   */
  private readonly people = new Map<string, ReturnType<typeof describeMember>>();

  constructor(
    private readonly service: Service,
    private readonly userId: string,
    /** Lists of many people bring `sightsOf`. */
    private readonly seePerson = (id: string) => sightOf(service, id, userId),
  ) {
    this.standings = new Standings(service, userId);
    this.tables = conversationTables(service);
    this.categories = orgTables(service).categories;
  }

  /** A member may have lost the right to see a channel by the end of their time as a guest. */
  shows(conversation: ConversationRecord, member: MemberRecord | undefined): boolean {
    // Groups and direct conversations don't depend on rights in a community; only channels ask the
    // standings.
    if (conversation.type !== "CHANNEL") return isShownTo(conversation, this.userId);
    return this.standings.sees(conversation, member);
  }

  /**
   * Builds the fields that all conversations have and adds those of a channel or of a talk,
   * depending on whether there are channel settings. It doesn't check whether the viewer may see
   * the conversation; callers do that first, with `shows` or `visibleConversation`. Without a
   * member it still answers, with `joined` false and no role.
   */
  describe(conversation: ConversationRecord, member: MemberRecord | undefined) {
    const { id, type, orgId, name, topic, archived, photoRev, createdAt, updatedAt, channel } = conversation;
    // A direct conversation has two people by its id, so nothing is counted for it. Elsewhere the
    // count also decides about `members`: 20 people are still listed, while with 21 the field is
    // undefined.
    const memberCount = type === "DM" ? 2 : this.tables.membersOf.count({ conversationId: id });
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
      memberCount,
      members: memberCount > MOST_SHOWN ? undefined : this.peopleIn(conversation),
      joined: member !== undefined,
      myRole: member?.role,
      activeCall: describeActiveCall(this.service, id, this.userId),
      ...(channel
        ? this.describeChannel(conversation, channel, member)
        : this.describeTalk(conversation, member)),
    };
  }

  /**
   * Gives null for somebody who has neither an account nor a trace of a deleted one; callers leave
   * such people out. The role comes from the membership at hand, not from what is remembered.
   */
  person(member: Pick<MemberRecord, "userId" | "role">) {
    const known = this.people.get(member.userId) ?? describeMember(this.service, member, this.seePerson);
    this.people.set(member.userId, known);
    return known && { role: member.role, ...known };
  }

  private peopleIn(conversation: ConversationRecord) {
    const { id, type } = conversation;
    const members = type === "DM" ? this.pair(id) : this.tables.membersOf.list({ conversationId: id });
    // People without a description are dropped here, so the list may be shorter than memberCount.
    return members.flatMap((member) => this.person(member) ?? []);
  }

  /** Whom a direct conversation joins stands in its id. */
  private pair(conversationId: string): Pick<MemberRecord, "userId" | "role">[] {
    // The viewer comes first, then the other. Both are plain members, the role openDirect gives
    // them.
    return [this.userId, otherInDirect(conversationId, this.userId) ?? ""].map((userId) => {
      return { userId, role: "MEMBER" };
    });
  }

  private describeTalk(conversation: ConversationRecord, member: MemberRecord | undefined) {
    const isGroup = conversation.type === "GROUP";
    const request = requestFor(this.service, conversation, this.userId);
    // Three things must hold: the viewer is a member, a pending request leaves them a message to
    // send, and the conversation isn't left alone. The last two matter for members only, so they
    // aren't looked up for anybody else.
    const canPost =
      member !== undefined &&
      mayWrite(request, member.userId) &&
      !isLeftAlone(this.service, conversation.id, this.userId);
    // Anyone in a group may mention all, but only its admins manage it. In a direct conversation
    // nobody can do either.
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
    // The viewer's rights in this very channel; nearly all the permissions below come from them.
    const rights = this.standings.at(conversation);
    const { mayConnect, maySpeak } = channelVoiceRights(channel, rights, this.userId);
    const category = channel.categoryId === null ? undefined : this.categories.get(channel.categoryId);
    // Whoever hasn't joined can't post, and nobody can in an archived channel, whatever their
    // rights. canAttach builds on canPost and falls with it.
    const isOpen = member !== undefined && !conversation.archived;
    const canPost = isOpen && mayPostIn(this.service, conversation, rights);
    const { kind, voice, format, position, forumTags, guidelines, slowmodeSec } = channel;
    const { textOnly, noGifs, readOnly, posterRoleIds, stage, speakerIds } = channel;
    // Some fields depend on who is looking: listsRev is only there for those who manage channels,
    // and nextPostAt only for members. closedTicket needs both an archived channel and a viewer
    // who opened it as a ticket.
    return {
      scope: "ORG",
      kind,
      closed: !isOpenToAll(this.service, conversation),
      closedTicket: conversation.archived && hasOpened(this.service, conversation.id, this.userId),
      voice,
      format,
      position,
      forumTags,
      guidelines,
      categoryId: channel.categoryId,
      categoryName: category?.name,
      categoryPosition: category?.position,
      canPost,
      timedOutUntil: conversation.orgId && timeoutOf(this.service, conversation.orgId, this.userId),
      canAttach: canPost && rights.has("messages.attach"),
      canManage: rights.has("channels.manage"),
      listsRev: rights.has("channels.manage") ? revisionOf(listsOf(channel)) : undefined,
      canManageAccess: rights.has("channels.visibility"),
      canMentionAll: rights.has("messages.mention_all"),
      canConnect: mayConnect,
      canSpeak: maySpeak,
      slowmodeSec,
      slowmodeExempt: skipsSlowMode(rights),
      nextPostAt: member && this.nextPostAt(member, channel, rights),
      options: { textOnly, noGifs, readOnly, posterRoleIds, stage, speakerIds },
    };
  }

  private nextPostAt(member: MemberRecord, channel: ChannelSettings, rights: Rights): number | null {
    // Without slow mode there is no need to look up the member's last message.
    if (channel.slowmodeSec === 0) return null;
    return nextPostAt(channel, rights, lastPostAt(this.service, member), this.service.now());
  }
}

/** What of a channel's settings is saved as a whole. */
export function listsOf({ forumTags, posterRoleIds }: ChannelSettings): object {
  // Both lists go into listsRev, so a field added here becomes part of that revision as well.
  return [forumTags, posterRoleIds];
}

export function lastPostAt(service: Service, { conversationId, userId }: MemberRecord): number | null {
  // `onlyFor: null` leaves out entries meant for particular people. Of the rest only the newest is
  // read, and its server time is used rather than the time the sender's device gave. Someone who
  // hasn't written yet gets null.
  const own = { conversationId, onlyFor: null, senderUserId: userId };
  const [last] = conversationTables(service).historyOfSender.list(own, { limit: 1, descending: true });
  return last?.serverTs ?? null;
}

/** Until a request is accepted, its sender has a few messages. The other accepts it by writing. */
export function mayWrite(request: RequestRecord | null, userId: string): boolean {
  // With a limit of 3, the sender may write while `sent` is 0, 1 or 2 and has to wait at 3. The
  // limit doesn't apply to the other person, nor where there is no request.
  return request === null || request.from !== userId || request.sent < REQUEST_LIMIT;
}

/** The sender isn't told of a refusal. */
function describeRequest({ from, sent }: RequestRecord, userId: string) {
  // The state is "pending" whatever else the record holds. `sent` and `limit` let a client show
  // how many messages are left, for instance 2 of 3 sent.
  return { state: "pending", incoming: from !== userId, sent, limit: REQUEST_LIMIT };
}

export function describeMember(
  service: Service,
  { userId }: Pick<MemberRecord, "userId">,
  seePerson: (userId: string) => Sight,
) {
  const user = service.users.get(userId);
  if (user) return summaryOf(service, user, seePerson(userId));
  return isGone(service, userId) ? describeGone(userId) : null;
}

/**
 * For a single conversation. Each call makes a new view and remembers nothing for the next, so
 * lists should share one ConversationView instead. Whether the person may see the conversation has
 * to be settled before.
 */
export function describeFor(service: Service, conversation: ConversationRecord, userId: string) {
  const member = membershipOf(service, conversation.id, userId);
  return new ConversationView(service, userId).describe(conversation, member);
}
