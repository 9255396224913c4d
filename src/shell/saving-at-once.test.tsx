/** Somebody else saves the same list after this page has looked at it, and before its own save arrives. */
import { cleanup, render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import type { ReactNode } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { servePage } from "../application/account/testing/served-page";
import { newRequestId } from "../application/api/request-id";
import type { Engine } from "../application/engine/engine";
import { EngineProvider } from "../application/state/engine-context";
import { OfficialBotSettingsEditor } from "../bots/official/settings-form";
import { createCommunityChannel } from "../community/channels/channels-api";
import { EditChannelDialog } from "../community/channels/edit-channel-dialog";
import { addMembersDirectly } from "../community/invitations/invitations-api";
import { updateMember } from "../community/members/members-api";
import { JoinQuestionsCard } from "../community/moderation/join-questions-card";
import { saveJoinQuestions } from "../community/moderation/moderation-api";
import { createOrg, fetchOrgDetail } from "../community/org-api";
import type { OrgDetail } from "../community/org-records";
import { CommunityLinksSection } from "../community/settings/links-section";
import GuideSettingsPage from "../discovery/guide/guide-settings-page";
import { QuestionsForm } from "../discovery/onboarding/questions-form";
import RulesSettingsPage from "../discovery/rules/rules-settings-page";
import { liveAccount } from "../testing/two-people";

const page = servePage();

interface Form {
  form: (detail: OrgDetail, forum: Conversation) => ReactNode;
  /** What the person writes before they save, by the names of buttons and fields. */
  write: readonly (string | readonly [field: string, text: string])[];
  save: string;
  /** What the other saves meanwhile. */
  theirs: (forum: Conversation) => readonly [request: string, body: object];
  /** Where both can be read afterwards. */
  read: string;
}

const rule = (title: string) => ({ title, description: null });
const NO_QUESTIONS = { enabled: false, prompts: [], answered: null, answeredAt: null };
const question = { single: true, required: false, options: [{ title: "Yes", emoji: null }] };

const FORMS: Record<string, Form> = {
  rules: {
    form: (detail) => <RulesSettingsPage title="Rules" detail={detail} />,
    write: ["Add a rule", ["Rule 1", "Mine"]],
    save: "Save",
    theirs: () => ["PUT ORG/rules", { channelId: null, required: false, rules: [rule("Theirs")] }],
    read: "ORG/rules",
  },
  links: {
    form: ({ org }) => <CommunityLinksSection orgId={org.id} />,
    write: ["Add link", ["Link 1 name", "Mine"], ["Link 1 address", "https://mine.example"]],
    save: "Save links",
    theirs: () => ["PUT ORG/settings", { links: [{ label: "Theirs", url: "https://theirs.example" }] }],
    read: "ORG/settings",
  },
  "questions for joining": {
    form: ({ org }) => <JoinQuestionsCard org={org} />,
    write: ["Add a question", ["Question 2", "Mine"]],
    save: "Save",
    theirs: () => ["PUT ORG/application", { questions: ["Who are you?", "Theirs"] }],
    read: "ORG",
  },
  "questions for new members": {
    form: ({ org }) => <QuestionsForm orgId={org.id} settings={NO_QUESTIONS} />,
    write: ["Add a question", ["Question 1", "Mine"], ["Answer 1", "Yes"]],
    save: "Save",
    theirs: () => ["PUT ORG/onboarding", { enabled: false, prompts: [{ ...question, title: "Theirs" }] }],
    read: "ORG/onboarding",
  },
  "the guide": {
    form: (detail) => <GuideSettingsPage title="Guide" detail={detail} />,
    write: [["Welcome", "Mine"]],
    save: "Save",
    theirs: ({ id: channelId }) => [
      "PUT ORG/guide",
      { welcome: null, tasks: [{ title: "Theirs", channelId }], resources: [] },
    ],
    read: "ORG",
  },
  "commands of the bot": {
    form: ({ org: { id: orgId, name } }) => (
      <OfficialBotSettingsEditor botKey="helper" bot={null} community={{ orgId, name, memberCount: 1 }} />
    ),
    write: ["Add a command", ["Command 1 name", "mine"], ["Command 1 answer", "Mine"]],
    save: "Save",
    theirs: () => [
      "PUT ORG/official-bots/helper",
      { settings: { commands: [{ name: "theirs", response: "Theirs" }] } },
    ],
    read: "ORG/official-bots",
  },
  "tags of a forum": {
    form: (_, forum) => <EditChannelDialog channel={forum} onClose={() => {}} />,
    write: [["Tags", "Mine"]],
    save: "Save",
    theirs: ({ id }) => [`PATCH /v1/conversations/${id}`, { forumTags: [{ name: "Theirs" }] }],
    read: "ORG/channels",
  },
};

let count = 0;

async function openForm({ form }: Form) {
  count += 1;
  const ada = (await liveAccount(page.service, `Ada${count}`)).engine;
  const ben = (await liveAccount(page.service, `Ben${count}`)).engine;
  const club = { name: "Club", description: "", kind: "community", visibility: "public" } as const;
  const { id: orgId } = await createOrg(ada, club, newRequestId());
  await addMembersDirectly(ada, orgId, [ben.device.userId]);
  await updateMember(ada, orgId, ben.device.userId, { role: "ADMIN" });
  await saveJoinQuestions(ada, orgId, ["Who are you?"]);
  const channel = { name: "help", topic: "", kind: "PUBLIC", voice: false, format: "forum" } as const;
  const forum = await createCommunityChannel(ada, orgId, channel, newRequestId());
  const detail = await fetchOrgDetail(ada, orgId);
  render(<EngineProvider engine={ada}>{form(detail, forum)}</EngineProvider>);
  onTestFinished(cleanup);
  return { ada, ben, forum, placeOf: (place: string) => place.replace("ORG", `/v1/orgs/${orgId}`) };
}

/** Does it when this page has looked, and is about to save. */
function beforeSaving({ api }: Engine, act: () => Promise<unknown>): void {
  const send = api.send.bind(api);
  let isDone = false;
  api.send = async (method, ...request) => {
    if (method !== "GET" && !isDone) {
      isDone = true;
      await act();
    }
    return send(method, ...request);
  };
}

test.each(Object.entries(FORMS))("%s: what both have written is kept", async (_, one) => {
  const { ada, ben, forum, placeOf } = await openForm(one);
  for (const step of one.write) {
    if (typeof step === "string") await userEvent.click(await screen.findByRole("button", { name: step }));
    else await userEvent.type(await screen.findByRole("textbox", { name: step[0] }), step[1]);
  }
  const [request, body] = one.theirs(forum);
  const [method = "", place = ""] = request.split(" ");
  beforeSaving(ada, () => ben.api.call(method, placeOf(place), { body }));
  await userEvent.click(screen.getByRole("button", { name: one.save }));
  await vi.waitFor(async () => {
    const saved = await (await ben.api.response(placeOf(one.read))).text();
    expect(["Mine", "Theirs"].filter((text) => saved.includes(text))).toEqual(["Mine", "Theirs"]);
  });
});
