/** The rules of editing a front page: what counts as a change, what keeps it from being saved, and what is sent. */
import {
  LOBBY_LIMITS,
  type LobbyLook,
  type LobbySection,
  type LobbySectionKey,
  type LobbySettings,
} from "../../../contract/communities/lobby-records";
import { isVisibleText } from "../../../contract/text/visible-text";
import { jsonEqual } from "../../application/ui/settings/json-equal";

/** Each of its fields is saved for itself, so that two people can change the font and the layout at once. */
export type LobbyDraft = Omit<LobbySettings, "look"> & LobbyLook;

const LOOK_FIELDS = ["layout", "accent", "background", "cards", "font", "bannerHeight", "title"] as const;
const SETTINGS_FIELDS = [
  "enabled",
  "tagline",
  "buttons",
  "about",
  "mainChannelIds",
  "faq",
  "showWhoRunsIt",
  "sections",
  "leaderboards",
] as const;

/** What the fields are called, to tell which of them somebody else has changed. */
export const LOBBY_FIELD_NAMES: Readonly<Record<keyof LobbyDraft, string>> = {
  enabled: "Show the lobby to members",
  tagline: "Tagline",
  buttons: "Buttons",
  about: "About",
  mainChannelIds: "Main channels",
  faq: "FAQ",
  showWhoRunsIt: "Who runs it",
  sections: "The order of the cards",
  leaderboards: "Leaderboard",
  layout: "Layout",
  accent: "Accent",
  background: "Background",
  cards: "Cards",
  font: "Font",
  bannerHeight: "Banner height",
  title: "Title",
};

export type LobbyButton = LobbySettings["buttons"][number];
export type FaqRow = LobbySettings["faq"][number];

export function draftOf({ look, ...settings }: LobbySettings): LobbyDraft {
  return { ...settings, ...look };
}

export function settingsOf(draft: LobbyDraft): LobbySettings {
  const { layout, accent, background, cards, font, bannerHeight, title, ...settings } = draft;
  return { ...settings, look: { layout, accent, background, cards, font, bannerHeight, title } };
}

const trimmedOrNull = (text: string | null) => text?.trim() || null;

/** Without the blanks around the words, and the rows that nobody has filled in. */
function normalizeLobbyDraft(draft: LobbyDraft): LobbyDraft {
  const buttons = draft.buttons.map(({ label, url, channelId }) => ({
    label: label.trim(),
    url: channelId ? null : trimmedOrNull(url),
    channelId: channelId || null,
  }));
  const faq = draft.faq.map(({ id, question, answer }) => ({
    id,
    question: question.trim(),
    answer: answer.trim(),
  }));
  return {
    ...draft,
    tagline: trimmedOrNull(draft.tagline),
    about: trimmedOrNull(draft.about),
    buttons: buttons.filter(({ label, url, channelId }) => label || url || channelId),
    faq: faq.filter(({ question, answer }) => question || answer),
  };
}

export function listLobbyChanges(saved: LobbyDraft, draft: LobbyDraft): (keyof LobbyDraft)[] {
  const [before, after] = [normalizeLobbyDraft(saved), normalizeLobbyDraft(draft)];
  return [...SETTINGS_FIELDS, ...LOOK_FIELDS].filter((field) => !jsonEqual(before[field], after[field]));
}

/** Only what has changed goes out, with the revision that the changes were made to. */
export function buildLobbyPatch(saved: LobbyDraft, draft: LobbyDraft, rev: number): object {
  const next = normalizeLobbyDraft(draft);
  const sent: Record<string, unknown> = {
    ...next,
    buttons: next.buttons.map(({ label, url, channelId }) =>
      channelId ? { label, channelId } : { label, url: url ?? "" },
    ),
    faq: next.faq.map(({ id, ...row }) => (id && !isNewRow(id) ? { id, ...row } : row)),
  };
  const changes = listLobbyChanges(saved, draft);
  const pick = (fields: readonly (keyof LobbyDraft)[]) =>
    Object.fromEntries(
      fields.filter((field) => changes.includes(field)).map((field) => [field, sent[field]]),
    );
  const look = pick(LOOK_FIELDS);
  return { rev, ...pick(SETTINGS_FIELDS), ...(Object.keys(look).length > 0 && { look }) };
}

/** The first thing that has to be mended before it can be saved. */
export function validateLobbyDraft(draft: LobbyDraft): string | null {
  const { tagline, about, buttons, mainChannelIds, faq, leaderboards } = normalizeLobbyDraft(draft);
  const limits = LOBBY_LIMITS;
  const problems = [
    (tagline ?? "").length > limits.tagline && `Keep the tagline to ${limits.tagline} characters.`,
    buttons.length > limits.buttons && `Up to ${limits.buttons} buttons.`,
    ...buttons.map((button, place) => buttonProblem(button, place + 1)),
    (about ?? "").length > limits.about && `Keep the about text to ${limits.about} characters.`,
    mainChannelIds.length > limits.mainChannels && `Pick up to ${limits.mainChannels} main channels.`,
    faq.length > limits.faq && `Up to ${limits.faq} questions.`,
    ...faq.map((row, place) => faqProblem(row, place + 1)),
    leaderboards.length === 0 && "Keep at least one leaderboard.",
  ];
  return problems.find((problem) => problem !== false && problem !== null) || null;
}

function buttonProblem({ label, url, channelId }: LobbyButton, number: number): string | null {
  const longest = LOBBY_LIMITS.buttonLabel;
  if (!label) return `Button ${number} needs a label.`;
  if (label.length > longest) return `Keep button labels to ${longest} characters.`;
  if (channelId) return null;
  if (!url) return `Button ${number} needs a link or a channel.`;
  return isSecureLink(url) ? null : `Button ${number}'s link must start with https://`;
}

function isSecureLink(url: string): boolean {
  return /^https:\/\/\S+$/i.test(url) && URL.canParse(url);
}

function faqProblem({ question, answer }: FaqRow, number: number): string | null {
  if (![question, answer].every(isVisibleText))
    return `Question ${number} needs both a question and an answer.`;
  const isTooLong = question.length > LOBBY_LIMITS.question || answer.length > LOBBY_LIMITS.answer;
  return isTooLong ? `Question ${number} is too long.` : null;
}

export function newLobbyButton(): LobbyButton {
  return { label: "", url: null, channelId: null };
}

let rowsMade = 0;

/** Until the service gives it an id, it has one of this page. */
export function newFaqRow(): FaqRow {
  rowsMade += 1;
  return { id: `new-${rowsMade}`, question: "", answer: "" };
}

function isNewRow(id: string): boolean {
  return id.startsWith("new-");
}

/** Something always stays chosen. */
export function toggleListValue<Value>(list: readonly Value[], value: Value): Value[] {
  if (!list.includes(value)) return [...list, value];
  return list.length === 1 ? [...list] : list.filter((other) => other !== value);
}

/** The moved card goes into the column of the one that it is put beside. */
export function moveLobbySection(
  sections: readonly LobbySection[],
  moved: string,
  target: string,
  place: "before" | "after",
): LobbySection[] {
  const section = sections.find(({ key }) => key === moved);
  const others = sections.filter(({ key }) => key !== moved);
  const at = others.findIndex(({ key }) => key === target);
  const neighbour = others[at];
  if (!section || !neighbour) return [...sections];
  const next = { ...section, column: neighbour.column };
  return others.toSpliced(place === "before" ? at : at + 1, 0, next);
}

/** The switch for who runs it stands in two places, and both tell the same. */
export function updateLobbySection(
  { sections, showWhoRunsIt }: Pick<LobbyDraft, "sections" | "showWhoRunsIt">,
  key: LobbySectionKey,
  changes: Partial<Omit<LobbySection, "key">>,
): Pick<LobbyDraft, "sections" | "showWhoRunsIt"> {
  return {
    sections: sections.map((section) => (section.key === key ? { ...section, ...changes } : section)),
    showWhoRunsIt: key === "who_runs_it" ? (changes.shown ?? showWhoRunsIt) : showWhoRunsIt,
  };
}
