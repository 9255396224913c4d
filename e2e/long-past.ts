/** For the measurements: an account that has been in use for years, on a service of its own. */
import type { Page } from "playwright-core";
import type { UserRecord } from "../service/accounts/records";
import { type RunningService, startService } from "../service/server";
import { makePast } from "../service/testing/past";
import { newPerson, type Person } from "../service/testing/people";
import { editRecords } from "../service/testing/records";
import { ask, newCommunity, say } from "../service/testing/talk";
import { makeCommunities } from "./past-communities";
import { signUp } from "./sign-up";

/** The service lets nobody send more than 120 in a minute, and two crowds arrive in one. */
const MESSAGES_EACH = 50;

export interface Size {
  conversations: number;
  /** In all of them together. */
  messages: number;
  /** How many will come in at once. */
  arriving?: number;
  /** With many channels each. The account helps to lead them. */
  communities?: number;
  /** In each community, besides those whom the account knows. */
  members?: number;
}

export class LongPast {
  /** They write in turn, each in a conversation of their own. */
  private readonly friends: Person[] = [];
  /** The newest first. */
  conversations: readonly string[] = [];
  communities: readonly string[] = [];

  /** The account, and a community that it shares with the first friend. */
  private userId = "";
  private orgId = "";

  private constructor(
    private readonly data: string,
    private service: RunningService,
  ) {}

  static async start(data: string): Promise<LongPast> {
    return new LongPast(data, await startService({ data, passwordCost: 2 }));
  }

  get origin(): string {
    return this.service.origin;
  }

  /** Signs up in the app's page and leaves it as it comes up after all those years. */
  async live(
    page: Page,
    { conversations, messages, arriving = 1, communities = 0, members = 0 }: Size,
  ): Promise<void> {
    await signUp(page, this.service, "Ada");
    await page.locator(".shell").waitFor();
    for (let number = 0; number * MESSAGES_EACH < arriving; number++) {
      this.friends.push(await newPerson(this.service, `Friend${number}`));
    }
    const { port } = new URL(this.origin);
    await this.service.stop();
    editRecords(this.data, (store) => {
      this.userId =
        store.table<UserRecord>("users").find(({ displayName }) => displayName === "Ada")?.id ?? "";
      const friends = this.friends.map((friend) => friend.userId);
      const past = { conversations, messages: messages / conversations, friends };
      this.conversations = makePast(store, this.userId, past);
      const people = { ownerId: friends[0] ?? "", adminId: this.userId, members };
      this.communities = makeCommunities(store, communities, people);
    });
    this.service = await startService({ data: this.data, port: Number(port), passwordCost: 2 });
    const [friend] = this.friends;
    if (friend) {
      this.orgId = (await newCommunity(this.service, friend)).orgId;
      await this.introduce(this.userId);
    }
    await page.reload();
  }

  private async introduce(userId: string): Promise<void> {
    const [friend] = this.friends;
    if (friend) {
      await ask(this.service, friend, `POST /v1/orgs/${this.orgId}/members`, { userIds: [userId] });
    }
  }

  /** The account and all friends in groups of these names. Answers their ids. */
  async gather(...names: string[]): Promise<string[]> {
    const [friend, ...others] = this.friends;
    if (!friend) return [];
    // Strangers can't be brought into a group.
    for (const { userId } of others) await this.introduce(userId);
    const memberIds = [this.userId, ...others.map(({ userId }) => userId)];
    const groups: string[] = [];
    for (const name of names) {
      const group = await ask(this.service, friend, "POST /v1/conversations/group", { name, memberIds });
      groups.push(group.conversation.id);
    }
    return groups;
  }

  /** Each friend writes in the conversation with them, or all of them in this one. */
  async receive(count: number, conversationId?: string): Promise<void> {
    const writing = this.friends.map(async (friend, place) => {
      for (let number = place; number < count; number += this.friends.length) {
        const id = conversationId ?? this.conversations[place] ?? "";
        await say(this.service, friend, id, `Message ${number}`);
      }
    });
    await Promise.all(writing);
  }

  /** Somebody new comes into one of the communities. */
  async welcome(orgId: string, name: string): Promise<void> {
    const { userId } = await newPerson(this.service, name);
    const [owner] = this.friends;
    if (owner) await ask(this.service, owner, `POST /v1/orgs/${orgId}/members`, { userIds: [userId] });
  }

  stop(): Promise<void> {
    return this.service.stop();
  }
}
