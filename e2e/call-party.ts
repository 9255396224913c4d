/** For the measurements: people in one group, of whom some call each other while the others write. */
import type { Page } from "playwright-core";
import { type RunningService, startService } from "../service/server";
import { callBetween, type TestCall } from "../service/testing/calls";
import { newPerson, type Person } from "../service/testing/people";
import { ask, newCommunity, say } from "../service/testing/talk";
import { signUp } from "./sign-up";

// The service loads it with the first call, and by then the folder that this was built into is gone.
await import("../service/calls/signalling/media-server");

/** So many that nobody writes more than the service lets them. */
const WRITERS = [..."ABCDEFGHIJKLMNOP"].map((letter) => `Writer${letter}`);

export class CallParty {
  private readonly guests: string[] = [];
  private conversationId = "";

  private constructor(
    private readonly service: RunningService,
    private readonly orgId: string,
    private readonly owner: Person,
    private readonly writers: readonly Person[],
  ) {}

  static async start(data: string): Promise<CallParty> {
    const service = await startService({ data, passwordCost: 2 });
    const owner = await newPerson(service, "Olga");
    // Strangers can't be brought into a group.
    const { orgId, members } = await newCommunity(service, owner, ...WRITERS);
    return new CallParty(service, orgId, owner, members);
  }

  get origin(): string {
    return this.service.origin;
  }

  /** Signs up in the app's page. */
  async enter(page: Page, name: string): Promise<void> {
    await signUp(page, this.service, name);
    await page.locator(".shell").waitFor();
    const { users } = await ask(this.service, this.owner, `GET /v1/users/search?q=${name.toLowerCase()}`);
    const userIds = [users[0]?.id];
    await ask(this.service, this.owner, `POST /v1/orgs/${this.orgId}/members`, { userIds });
    this.guests.push(...userIds);
  }

  /** Everybody in one conversation, in which somebody has written. */
  async gather(): Promise<void> {
    const memberIds = [...this.writers.map(({ userId }) => userId), ...this.guests];
    const group = { name: "Party", memberIds };
    const answer = await ask(this.service, this.owner, "POST /v1/conversations/group", group);
    this.conversationId = answer.conversation.id;
    await this.write(1);
  }

  async write(count: number): Promise<void> {
    const writing = this.writers.map(async (writer, place) => {
      for (let number = place; number < count; number += this.writers.length) {
        await say(this.service, writer, this.conversationId, `Message ${number}`);
      }
    });
    await Promise.all(writing);
  }

  /** What two of them need to hear each other in a call of their own. */
  async ring(): Promise<TestCall["passes"]> {
    const [one, other] = this.writers as [Person, Person];
    return (await callBetween(this.service, one, other)).passes;
  }

  stop(): Promise<void> {
    return this.service.stop();
  }
}
