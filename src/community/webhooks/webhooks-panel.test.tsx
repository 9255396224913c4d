import { fireEvent, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import type { WebhookRecord } from "../../../contract/communities/webhook-records";
import { ApiError } from "../../application/api/api";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { identityOf, mergeWebhooks, webhookUrl } from "./webhooks-api";
import ChannelWebhooksPanel from "./webhooks-panel";

const PLACE = "/v1/orgs/o1/channels/c1/webhooks";
const DOWN = new ApiError(503, "down", "The server had a problem.");
const channel = makeConversation("c1", { type: "CHANNEL", name: "news", orgId: "o1" });

function makeWebhook(id: string, given: Partial<WebhookRecord> = {}): WebhookRecord {
  const plain = { avatarUrl: null, createdBy: null, createdAt: 1, tokenRotatedAt: 1, lastUsedAt: null };
  return { id, channelId: "c1", name: `Hook ${id}`, ...plain, ...given };
}

function renderPanel(webhooks: readonly WebhookRecord[], answers: Record<string, unknown> = {}) {
  return renderSignedIn(<ChannelWebhooksPanel channel={channel} orgId="o1" />, {
    state: { orgs: [makeOrg("o1", { name: "Club" })] },
    answers: { [`GET ${PLACE}`]: { webhooks, limit: 2 }, ...answers },
  });
}

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const address = () => document.querySelector(".secret-box code")?.textContent;

test("one address shows at a time, and a lost answer makes no second webhook", async () => {
  const made = makeWebhook("w2", { createdAt: 2 });
  const answers = [DOWN, { webhook: made, token: "second" }];
  const engine = await renderPanel([makeWebhook("w1")], {
    [`POST ${PLACE}`]: () => answers.shift(),
    [`POST ${PLACE}/w1/token`]: { webhook: makeWebhook("w1"), token: "first" },
  });
  await userEvent.click(await screen.findByRole("button", { name: "New URL" }));
  await press("Make a new URL");
  await vi.waitFor(() => expect(address()).toContain("/v1/webhooks/w1/first"));

  await press("New webhook");
  await press("Go on");
  await screen.findByText("The server had a problem.");
  await press("Copy the webhook URL");
  await press("New webhook");
  await vi.waitFor(() => expect(address()).toContain("/v1/webhooks/w2/second"));
  expect(document.querySelectorAll(".secret-box")).toHaveLength(1);
  const [first, again] = engine.requests.filter(({ route }) => route === `POST ${PLACE}`);
  expect(first?.body).toEqual(again?.body);

  expect(screen.getByRole("button", { name: "New webhook" })).toHaveProperty("disabled", true);
  expect(screen.getByRole("button", { name: "Make a post" })).toHaveProperty("disabled", false);
  await press("I've saved it");
  expect(address()).toBeUndefined();
});

test("Enter agrees to what was asked, and a deleted webhook takes its address along", async () => {
  await renderPanel([makeWebhook("w1")], {
    [`POST ${PLACE}/w1/token`]: { webhook: makeWebhook("w1"), token: "first" },
    [`DELETE ${PLACE}/w1`]: { ok: true },
  });
  await userEvent.click(await screen.findByRole("button", { name: "New URL" }));
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(address()).toContain("/w1/first"));
  await press("Delete Hook w1");
  await userEvent.keyboard("{Enter}");
  await screen.findByText("No webhooks yet.");
  expect(address()).toBeUndefined();
});

test("only a new name is saved, and one that was refused stays in its field", async () => {
  const engine = await renderPanel([makeWebhook("w1")], { [`PATCH ${PLACE}/w1`]: DOWN });
  const field = (await screen.findByRole("textbox", { name: "Webhook name" })) as HTMLInputElement;
  const name = async (text: string) => {
    fireEvent.change(field, { target: { value: text } });
    fireEvent.blur(field);
  };
  await name("   ");
  await name(" Hook w1 ");
  expect(field.value).toBe("Hook w1");
  expect(engine.requests.some(({ route }) => route.startsWith("PATCH"))).toBe(false);
  await name("Tank");
  await screen.findByText("The server had a problem.");
  expect(field.value).toBe("Tank");
});

test.each([
  ["the button", () => press("Close")],
  ["a key", () => userEvent.keyboard("{Escape}")],
  ["a click beside it", () => userEvent.click(document.querySelector(".scrim") as Element)],
])("a new name is saved without a question when its dialog is closed by %s", async (_, close) => {
  const onClose = vi.fn();
  const engine = await renderSignedIn(
    <ModalDialog title="Edit #news" onClose={onClose}>
      <ChannelWebhooksPanel channel={channel} orgId="o1" />
    </ModalDialog>,
    {
      state: { orgs: [makeOrg("o1")] },
      answers: {
        [`GET ${PLACE}`]: { webhooks: [makeWebhook("w1")], limit: 2 },
        [`PATCH ${PLACE}/w1`]: ({ body }: { body: { name: string } }) => ({
          webhook: makeWebhook("w1", body),
        }),
      },
    },
  );
  await userEvent.type(await screen.findByRole("textbox", { name: "Webhook name" }), " 2");
  await close();
  expect(onClose).toHaveBeenCalledOnce();
  const renamings = () => engine.requests.filter(({ route }) => route.startsWith("PATCH"));
  await vi.waitFor(() => expect(renamings()).toMatchObject([{ body: { name: "Hook w1 2" } }]));
});

test("a name that somebody else has given meanwhile isn't written over without a question", async () => {
  let name = "Hook w1";
  const engine = await renderPanel([], {
    [`GET ${PLACE}`]: () => ({ webhooks: [makeWebhook("w1", { name })], limit: 2 }),
    [`PATCH ${PLACE}/w1`]: ({ body }: { body: { name: string } }) => ({ webhook: makeWebhook("w1", body) }),
  });
  const renamings = () => engine.requests.filter(({ route }) => route.startsWith("PATCH"));
  const field = await screen.findByRole("textbox", { name: "Webhook name" });
  name = "Theirs";
  await userEvent.type(field, " 2{Enter}");
  await screen.findByText("Webhook name: now “Theirs”");
  expect(renamings()).toEqual([]);
  await press("Keep mine");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(renamings().map(({ body }) => body)).toEqual([{ name: "Hook w1 2" }]));
});

test("the first post makes a webhook, and goes out through it when it is tried again", async () => {
  const posts = [DOWN, { id: "m1", channelId: "c1", serverTs: 5 }];
  const engine = await renderPanel([], {
    [`POST ${PLACE}`]: { webhook: makeWebhook("w1", { name: "New webhook" }), token: "t" },
    [`POST ${PLACE}/w1/post`]: () => posts.shift(),
  });
  await screen.findByText("No webhooks yet.");
  await press("Make a post");
  const dialog = screen.getByRole("dialog");
  expect(within(dialog).getByRole("region", { name: "Preview" }).textContent).toContain("Welcome to Club!");
  await press("Post");
  await within(dialog).findByText("The server had a problem.");
  await press("Post");
  await vi.waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  const sent = engine.requests.filter(({ route }) => route.startsWith("POST"));
  expect(sent.map(({ route }) => route)).toEqual([
    `POST ${PLACE}`,
    `POST ${PLACE}/w1/post`,
    `POST ${PLACE}/w1/post`,
  ]);
  expect(sent[1]?.body).toEqual(sent[2]?.body);
  expect(engine.state.get().notices).toMatchObject([{ text: "Posted as New webhook." }]);
  expect(address()).toContain("/v1/webhooks/w1/t");
});

test.each([
  ["text", { content: "The kiln is free." }],
  ["forum", { thread_name: "Kiln", content: "The kiln is free." }],
] as const)(
  "whoever writes a program for a %s channel gets a whole line to begin with",
  async (format, post) => {
    await renderSignedIn(<ChannelWebhooksPanel channel={{ ...channel, format }} orgId="o1" />, {
      answers: { [`GET ${PLACE}`]: { webhooks: [], limit: 2 } },
    });
    const line = screen.getByText(/^curl /).textContent ?? "";
    const [, header, body = ""] = /^curl -H "(.+?)" -d "(.+)" "WEBHOOK_URL"$/.exec(line) ?? [];
    expect(header).toBe("Content-Type: application/json");
    expect(JSON.parse(body.replaceAll('\\"', '"'))).toEqual(post);
  },
);

test("addresses, pictures and lists are put together from what is known", () => {
  expect(webhookUrl("https://api.test//", "w1", "a b")).toBe("https://api.test/v1/webhooks/w1/a%20b");
  const other = makeWebhook("w1", { avatarUrl: "/v1/webhooks/w2/avatar?rev=3" });
  expect(identityOf(other).avatarRev).toBeNull();
  const [one, two] = [makeWebhook("w1", { createdAt: 2 }), makeWebhook("w2")];
  const renamed = { ...one, name: "Tank" };
  expect(mergeWebhooks([one, two], [renamed])).toEqual([two, renamed]);
});
