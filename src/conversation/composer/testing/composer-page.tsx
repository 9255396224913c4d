/** An open composer for tests, and the hands of the person who writes in it. */
import { fireEvent, screen } from "@testing-library/react";
import { beforeEach } from "vitest";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { TestEngine, TestEngineOptions } from "../../../testing/engine";
import { byId, makeConversation, makeOrg, makeUser } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { Composer, type ComposerProps } from "../composer";

beforeEach(() => {
  // What browsers do for the one command that the composer gives.
  document.execCommand = (_command, _showUi, text = "") => {
    const { value, selectionStart, selectionEnd } = field();
    return type(value.slice(0, selectionStart) + text + value.slice(selectionEnd));
  };
});

export const GROUP = makeConversation("c1", {
  type: "GROUP",
  canMentionAll: true,
  members: [makeUser("me"), makeUser("gus"), makeUser("gala"), makeUser("ines")],
});
export const CHANNEL = makeConversation("c1", { ...GROUP, type: "CHANNEL", orgId: "o1" });

interface ComposerOptions extends TestEngineOptions {
  props?: Partial<ComposerProps>;
  /** Of a composer that was open before. */
  engine?: TestEngine;
}

export async function openComposer(
  conversation: Conversation,
  options: ComposerOptions = {},
): Promise<TestEngine> {
  const { props, engine, state, answers } = options;
  const composer = (
    <Composer
      conversation={conversation}
      title="Crew"
      replyTo={null}
      replyName=""
      onCancelReply={() => {}}
      {...props}
    />
  );
  const opened = await renderSignedIn(
    composer,
    engine ?? {
      state: { conversations: byId(conversation), orgs: [makeOrg("o1")], ...state },
      answers: {
        "POST /v2/messages": { messageId: "m", serverTs: 1 },
        "GET /v1/conversations/c1/members": { members: conversation.members },
        ...answers,
      },
    },
  );
  // The address would name its conversation.
  if (document.activeElement === document.body) screen.queryAllByRole("textbox").at(-1)?.focus();
  return opened;
}

export const field = () => screen.getByRole<HTMLTextAreaElement>("textbox");
export const type = (text: string) => fireEvent.change(field(), { target: { value: text } });
export const press = (key: string, more: object = {}) => fireEvent.keyDown(field(), { key, ...more });

/** What has been posted. */
export function sent({ requests }: TestEngine): Record<string, unknown>[] {
  return requests.flatMap(({ route, body }) =>
    route === "POST /v2/messages" ? [(body as { payload: Record<string, unknown> }).payload] : [],
  );
}
